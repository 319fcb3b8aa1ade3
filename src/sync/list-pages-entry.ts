/** The ways into the pages of the user's lists, which are there before their script is. */
import { lateRoom, tellNotLoaded } from '../kernel/late-room';
import type { ListPages } from './list-pages';

let load: () => Promise<void>;

export function installListPagesEntry(): void {
  load = lateRoom('list-pages', '#btn-profile-history, #btn-profile-favorites, #btn-profile-my-read');
}

/** For what opens something: who has gone on from where they asked for it stays there. */
export const placeNow = () =>
  `${document.body.classList.contains('lmr-tab-home')} ${window.LmrLayers!.top()?.key}`;

/** The page's function, once its script is there and the place is still the same. */
export function later<Name extends keyof ListPages>(name: Name, place = () => '') {
  return async (...given: Parameters<ListPages[Name]>): Promise<void> => {
    const asked = place();
    try {
      await load();
    } catch {
      return tellNotLoaded();
    }
    if (place() !== asked) return;
    await (window.__lmrListPages![name] as (...all: typeof given) => unknown)(...given);
  };
}
