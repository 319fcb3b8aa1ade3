import type { MakePlugin } from '../context';

const NO_ANIMATION = { splashGifN: 0, splashGifDone: 1, splashGifOn: 0, splashGifAsset: '' } as const;

export const boot: MakePlugin<'LumoraBoot'> = ({ phone, natives }) => ({
  async openLivingRoom() {
    location.replace(new URL('index.html', location.href));
  },
  playSplashGif: async () => NO_ANIMATION,
  hideSplashGif: async () => NO_ANIMATION,
  getSplashGif: async () => NO_ANIMATION,
  async getBootClock() {
    const elapsedMs = Date.now() - phone.startedAt;
    return { elapsedMs, segs: `page:${Math.round(performance.now())}` };
  },
  async getEntry() {
    const index = await natives.fetch(new URL('asset-index.json', location.href)).then(found => found.json());
    return { localPath: location.pathname, source: 'apk', revision: index.revision };
  },
});
