/*
 * Plays a video in an element beneath the page and can hold a second one ready. `current` is the
 * element on show and `preloaded` the waiting one; `takePreload` moves the latter into the
 * former's place. Elements are given up through `release`, which also ends a load that is still
 * awaited.
 */
import type { MakePlugin } from '../context';

const BENEATH_THE_PAGE =
  'position:fixed;z-index:-1;top:50%;left:50%;max-width:none;background:#000;pointer-events:none';

/** The phone's video player. Its picture lies beneath the page and shows only where that is transparent. */
export const video: MakePlugin<'LumoraVideo'> = ({ phone, tell }) => {
  let current: HTMLVideoElement | null = null;
  let preloaded: HTMLVideoElement | null = null;
  let landscape = false;

  // The duration is NaN until it is known; `||` turns that into 0, where `??` would let it
  // through.
  const state = () => ({
    positionMs: Math.round((current?.currentTime ?? 0) * 1000),
    durationMs: Math.round((current?.duration || 0) * 1000),
    playing: current !== null && !current.paused,
    ended: current?.ended ?? false,
  });

  // Loading again without a source makes the browser drop the media and fire `emptied`, on which a
  // pending `ready` rejects.
  function release(element: HTMLVideoElement | null): void {
    element?.remove();
    element?.removeAttribute('src');
    element?.load();
  }

  function load(url: string): { element: HTMLVideoElement; ready: Promise<unknown> } {
    if (!phone.state.online) throw new Error('No network');
    const element = Object.assign(document.createElement('video'), { src: url, preload: 'auto' });
    for (const event of ['timeupdate', 'play', 'pause', 'ended']) {
      // The comparison is made when the event fires, so a preloaded element stays silent and
      // begins to report once it is shown.
      element.addEventListener(event, () => element === current && tell('LumoraVideo', 'progress', state()));
    }
    const ready = new Promise((resolve, reject) => {
      element.onloadeddata = resolve;
      element.onerror = element.onemptied = () => reject(new Error('Source error'));
    });
    return { element, ready };
  }

  function place(): void {
    if (!current) return;
    // Before the video's size is known both sides are 0 and the fit is 'cover', so `prepare`
    // places it again when data has come; 1920 by 1080 then gives 'contain'.
    const fit = current.videoWidth > current.videoHeight ? 'contain' : 'cover';
    // The box is turned by 90 degrees, so its sides are swapped beforehand to fill the screen
    // afterwards.
    const [width, height, turn] = landscape ? ['100vh', '100vw', 90] : ['100vw', '100vh', 0];
    const box = `width:${width};height:${height};transform:translate(-50%,-50%) rotate(${turn}deg)`;
    current.style.cssText = `${BENEATH_THE_PAGE};${box};object-fit:${fit}`;
  }

  function show(element: HTMLVideoElement | null): void {
    release(current);
    current = element;
    place();
    if (element) document.documentElement.append(element);
  }

  return {
    async prepare({ url }) {
      const { element, ready } = load(url);
      // Shown before it is ready, so that a further `prepare` releases it and this call ends in an
      // error instead of waiting on.
      show(element);
      await ready;
      place();
    },
    play: async () => current?.play(),
    pause: async () => current?.pause(),
    async seek({ ms }) {
      if (current) current.currentTime = ms / 1000;
    },
    getState: async () => state(),
    async preload({ url }) {
      release(preloaded);
      const { element, ready } = load(url);
      preloaded = element;
      await ready;
    },
    async takePreload() {
      const ready = preloaded !== null && preloaded.readyState >= preloaded.HAVE_CURRENT_DATA;
      if (ready) show(preloaded);
      else release(preloaded);
      // Cleared in both cases: if it still named the element now on show, the next `preload` would
      // release the playing video.
      preloaded = null;
      return { ready };
    },
    async setLandscape({ on }) {
      landscape = on;
      place();
    },
    async detach() {
      show(null);
      release(preloaded);
      preloaded = null;
    },
  };
};
