/** The ways into the pages of the user's lists, which are there before their script is. */
import { lateRoom } from '../kernel/late-room';
import { toast } from '../kernel/toast';
import type { ListPages } from './list-pages';

let load: () => Promise<void>;

export function installListPagesEntry(): void {
  load = lateRoom('list-pages', '#btn-profile-history, #btn-profile-favorites, #btn-profile-my-read');
}

/** The page's function, once its script is there. */
export function later<Name extends keyof ListPages>(name: Name) {
  return async (...given: Parameters<ListPages[Name]>): Promise<void> => {
    try {
      await load();
    } catch {
      return toast('加载失败，请重试');
    }
    await (window.__lmrListPages![name] as (...all: typeof given) => unknown)(...given);
  };
}
