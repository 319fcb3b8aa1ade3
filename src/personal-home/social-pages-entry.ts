/** The ways into the moments and the personal homes, which are there before their script is. */
import { accountId, isMember } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { loadScript } from '../kernel/load-script';
import { onAccountChange } from '../kernel/page-events';
import { retryLine } from '../kernel/retry-line';
import { userIdOf } from '../kernel/user';
import { PERSONAL_HOME } from './social-layers';
import type { SocialPages } from './social-pages';

declare global {
  interface Window {
    initMomentsPage?: () => void;
    /** The tab has been opened, and can be reloaded. */
    __lmrMomentsInited?: boolean;
    reloadMomentsList?: () => void;
    PersonalHomeModule?: { initPersonalHomePage: typeof initPersonalHomePage };
    initPersonalHomePage?: typeof initPersonalHomePage;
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

/** For the account that has seen it. */
let lastShown = 0;

/** Without a user: whom the address names, else who was shown last, else the viewer. */
function initPersonalHomePage(user?: number | string): void {
  const named = userIdOf(user) || userIdOf(new URLSearchParams(location.search).get('uid'));
  const userId = named || lastShown || accountId();
  if (!userId) return console.warn('未指定目标用户ID');
  lastShown = userId;
  const { id, bodyClass } = PERSONAL_HOME;
  if (neededElement(id).hidden) window.LmrSocialOverlay!.showOverlay(id, bodyClass);
  void withPages('userMomentsBody', '加载失败，请重试', pages => pages.openHome(userId));
}

export function installPersonalHome(): void {
  onAccountChange(() => {
    if (neededElement(PERSONAL_HOME.id).hidden) lastShown = 0;
  });
  window.PersonalHomeModule = { initPersonalHomePage };
  window.initPersonalHomePage = initPersonalHomePage;
  window.LmrSocialDoor?.register('social.home', window.PersonalHomeModule);
}
