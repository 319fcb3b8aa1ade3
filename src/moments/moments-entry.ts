/** The ways into the moments and the personal homes, which are there before their script is. */
import { isMember } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { loadScript } from '../kernel/load-script';
import { retryLine } from '../kernel/retry-line';
import type { SocialPages } from '../personal-home/social-pages';

declare global {
  interface Window {
    initMomentsPage?: () => void;
    /** The tab has been opened, and can be reloaded. */
    __lmrMomentsInited?: boolean;
    reloadMomentsList?: () => void;
    PersonalHomeModule?: { initPersonalHomePage(userId: number): void };
  }
}

/** When the script doesn't come, the element says so and offers to ask again. */
async function withPages(noteIn: string, failed: string, run: (pages: SocialPages) => void): Promise<void> {
  try {
    if (!window.__lmrSocialPages)
      await loadScript(`${window.LMR_CONTENT_CONFIG!.contentScriptBase}social-pages.js`);
  } catch {
    const retry = () => withPages(noteIn, failed, run);
    return neededElement(noteIn).replaceChildren(retryLine(failed, retry));
  }
  run(window.__lmrSocialPages!);
}

export function installMoments(): void {
  window.initMomentsPage = () => {
    if (!isMember()) return;
    void withPages('momentsList', '加载失败', pages => {
      window.__lmrMomentsInited = true;
      neededElement('momentsList').replaceChildren();
      pages.openFeed();
    });
  };
  window.LmrMomentsDoor!.register('moments.detail', (id: string | number) =>
    withPages('momentContentArea', '动态加载失败，请返回重试', pages => pages.openMoment(id)),
  );
}

export function installPersonalHome(): void {
  window.PersonalHomeModule = {
    initPersonalHomePage: userId =>
      void withPages('userMomentsBody', '加载失败，请重试', pages => pages.openHome(userId)),
  };
  window.LmrSocialDoor?.register('social.home', window.PersonalHomeModule);
}
