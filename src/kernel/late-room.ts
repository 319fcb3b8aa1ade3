import { isMember } from './account';
import { loadScript } from './load-script';
import { oncePageParsed } from './once-page-parsed';
import { onAccountChange } from './page-events';
import { createLatest } from './request/latest';
import { toast } from './toast';
import { watchScroll } from './watch-scroll';
import { whenIdle } from './when-idle';

const LIMIT_MS = 3000;
const OTHERWISE_MS = 500;

/** Of all rooms, for the lists share this copy: who has tapped in another one since has gone on too. */
const taps = createLatest();
/** One watch for all of them: it runs at each scroll of the page. */
let scrollRests: (() => Promise<void>) | undefined;

/** For whoever waits for a room whose script doesn't come. */
export const tellNotLoaded = () => toast('加载失败，请重试');

/** With the pictures of the first screen. */
const pageLoaded = () =>
  new Promise<unknown>(resolve => {
    if (document.readyState === 'complete') resolve(null);
    else addEventListener('load', resolve, { once: true });
  });

/** For a call that waits for its room's script: whether the user has tapped nothing since. */
export const watchTap = taps.watch;

/** A room whose script comes for whoever calls the answered function, or taps within `pages`. That tap is made again then. */
export function roomOnDemand(script: string, pages = ''): () => Promise<void> {
  async function load(): Promise<void> {
    await loadScript(`${window.LMR_CONTENT_CONFIG!.contentScriptBase}${script}.js`);
    document.removeEventListener('click', keepTap, true);
  }

  function keepTap(event: MouseEvent): void {
    const target = event.target as HTMLElement;
    const isOurs = target.closest(pages);
    // A tap elsewhere that another room makes again is older than ours.
    if (!isOurs && !event.isTrusted) return;
    // Who taps twice means it once, and who has gone on means it no more.
    const isLast = taps.begin();
    if (!isOurs) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // What the tap is for may be bound by a later list.
    new Promise<void>(oncePageParsed).then(load).then(
      () => isLast() && target.click(),
      () => isLast() && tellNotLoaded(),
    );
  }

  if (pages) document.addEventListener('click', keepTap, true);
  return load;
}

/**
 * A room that the first screen doesn't show. Its script comes once that screen is whole, or earlier on demand;
 * one that only members use spares guests the way.
 */
export function lateRoom(script: string, pages?: string, { ofMembers = false } = {}): () => Promise<void> {
  const load = roomOnDemand(script, pages);

  /** Who needs the room after a failure asks again, or waits for the network. */
  const loadOnline = () =>
    load().catch(() => addEventListener('online', () => void loadOnline(), { once: true }));

  async function loadSoon(): Promise<void> {
    scrollRests ??= watchScroll();
    await pageLoaded();
    await whenIdle(LIMIT_MS, OTHERWISE_MS);
    await scrollRests();
    if (ofMembers && !isMember()) onAccountChange(() => void loadSoon(), { once: true });
    else await loadOnline();
  }

  void loadSoon();
  return load;
}
