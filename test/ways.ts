/** The way to each screen of the app, as its owner takes it from the home page. A new screen adds a row. */
import type { Locator, Page } from 'playwright-core';
import { islandsSettled } from './control.ts';

/**
 * The limit for one step when the caller of walk gives none. It covers all tries at that step
 * together, not each try.
 */
const PATIENCE_MS = 30_000;
/** Longer than any tap takes that finds its row. */
const AGAIN_MS = 10_000;

/**
 * Steps are selectors, pressed in order, and each one may exist only after the press before it. A
 * way without a layer has no root whose focus could be checked.
 */
export interface Way {
  /** What is pressed, one after the other. */
  steps: string[];
  /** What shows at the end. */
  shows: string;
  /** The sheet, dialog or covering page that the last step opens: it takes the focus, and gives it back. */
  layer?: string;
}

/**
 * The selector is tied to the bottom bar, so an element elsewhere with the same data-tab does not
 * match.
 */
const tab = (name: string) => `#bottom-nav [data-tab="${name}"]`;
/**
 * Playwright's has-text matches a part of the text and ignores case, so a short piece of a label
 * is enough. It must still be distinctive, since the first visible match is the one pressed.
 */
const button = (text: string) => `button:has-text("${text}")`;
/**
 * Two presses: the home tab, then the category. The attribute has to stay at the very start of the
 * second selector, because walk recognises a category by that prefix.
 */
const category = (name: string) => [tab('home'), `[data-home-page="${name}"]`];
const screen = (steps: string[], shows: string): Way => ({ steps, shows });
/**
 * The space makes content a descendant of root: '#panel-playlist' with 'li' shows '#panel-playlist
 * li', so the way ends only when a row is there, not just the empty panel. Without content a
 * trailing space remains, which a selector ignores. A comma in content would tie only its first
 * part to root.
 */
const layer = (steps: string[], root: string, content = ''): Way => ({
  steps,
  shows: `${root} ${content}`,
  layer: root,
});
/**
 * The name is the one in the element's id, which may differ from the key in WAYS: 'favorites'
 * gives '#profile-favorites-overlay' for the way called favourites.
 */
const profilePage = (steps: string[], name: string, content = '') =>
  layer(steps, `#profile-${name}-overlay`, content);

/**
 * The beginnings that several ways share. Longer ways spread them and add their own presses, so a
 * changed selector here changes every way that builds on it.
 */
const PLAYER = ['#mini-track-info'];
const PLAYLIST = [...category('tingdan'), '#home-tingdan-grid button'];
const STUDY = [...PLAYER, '#full-btn-study'];
const LOOKS = [...PLAYER, '#full-btn-player-mode'];
const RANDOM = ['#bottom-nav [data-action="random"]'];
const VIDEO = [...category('video'), '.home-video-card'];
const MOMENT = [tab('moments'), '#momentsList .moment-content'];
const HOME = [tab('profile'), '#btn-profile-home'];
const MESSAGES = [tab('home'), '#message-bubble'];
const SETTINGS = [tab('profile'), '#btn-profile-settings'];
// By their texts, for in the shell these rows are an island's.
const setting = (text: string) => [...SETTINGS, `#profile-settings-overlay ${button(text)}`];
/**
 * Each row is looked for inside its own overlay, so a button with the same text on a page
 * underneath is not pressed. For '昵称' the steps are four: profile tab, settings, '账号与安全', '昵称'.
 */
const account = (text: string) => [...setting('账号与安全'), `#profile-account-overlay ${button(text)}`];
const staff = (id: string) => [...setting('管理'), `#btn-${id}`];
const own = (name: string) => [tab('profile'), `#btn-profile-${name}`];

/**
 * Each way is complete from the home page and relies on no other way having been walked. The keys
 * are plain strings, so the compiler does not notice a mistyped one.
 */
export const WAYS: Record<string, Way> = {
  home: screen(category('recommend'), '.home-foryou-row'),
  videos: screen(category('video'), '.home-video-card'),
  genres: screen(category('genre'), '#home-genre-grid button'),
  authors: screen(category('author'), '#home-author-grid button'),
  collections: screen(category('collection'), '#home-collection-grid button'),
  types: screen(category('type'), '#home-type-grid button'),
  books: screen(category('ancient'), '#home-ancient-grid button'),
  'public playlists': screen(category('tingdan'), '#home-tingdan-grid button'),
  author: layer(
    [...category('author'), '#tab-author-rec button'],
    '#panel-catalog',
    '#home-catalog-works button',
  ),
  playlist: layer(PLAYLIST, '#panel-playlist', 'li'),
  search: screen([tab('home'), '#search-input'], '#search-hot-tags button'),
  hits: screen([tab('home'), '#search-input', '#search-hot-tags button'], '#search-category-nav'),
  discover: screen([tab('discover')], '#discover-square-list button'),
  square: layer([tab('discover'), '#btn-discover-square-more'], '#discover-square-page', 'li button'),
  video: layer(VIDEO, '#lmr-video-pager'),
  'video comments': layer([...VIDEO, '#lmr-vp-cmt'], '#full-comment-overlay'),
  'video sharing': layer([...VIDEO, '#lmr-vp-share-btn'], '#lmr-vp-share-sheet'),

  queue: layer(['#mini-playlist'], '#mini-queue-sheet'),
  player: layer(PLAYER, '#panel-player'),
  'player over a playlist': layer([...PLAYLIST, ...PLAYER], '#panel-player'),
  'sleep timer': layer([...PLAYER, '#full-btn-sleep'], '#sleep-timer-menu'),
  'own sleep time': screen(
    [...PLAYER, '#full-btn-sleep', '[data-act="custom"]'],
    '#sleep-timer-custom-picker',
  ),
  comments: layer([...PLAYER, '#full-btn-comment'], '#full-comment-overlay'),
  sharing: layer([...PLAYER, '#full-btn-share'], '#full-share-sheet'),
  'add to a playlist': layer([...PLAYER, '#full-btn-add-playlist'], '#add-playlist-modal'),
  study: layer(STUDY, '#full-study-sheet'),
  'follow-read': screen([...STUDY, '[data-act="read"]'], '#full-follow-rec-sheet'),
  'study extras': screen([...STUDY, '[data-act="extras"]'], '#study-extras-overlay'),
  document: screen([...STUDY, '[data-act="doc"]'], '#lmr-doc-export'),
  looks: layer(LOOKS, '#full-player-mode-sheet'),
  'preview of a theme': layer([...LOOKS, '[data-store-id="shuimo"]'], '#full-player-mode-preview'),
  random: screen(RANDOM, '#full-btn-random-pick'),
  tags: layer([...RANDOM, '#full-btn-random-pick'], '#random-pick-overlay', '.random-pick-chip'),

  moments: screen([tab('moments')], '.moment-item'),
  moment: screen(MOMENT, '#commentsList'),
  'sharing a moment': layer([...MOMENT, '#bottomShareBtnCompact'], '#sharePanel', '.lmr-sheet'),
  'personal home': layer(HOME, '#personal-home-container', '#heroName:not(:empty)'),
  followers: layer([...HOME, '#btnFollowFollowers'], '#follow-list-overlay'),
  'behaviour log': layer([...HOME, '#userBehaviorLogBtn'], '#userBehaviorOverlay'),
  conversations: layer(MESSAGES, '#message-list-container', '.message-item'),
  thread: layer([...MESSAGES, '.message-item'], '#message-detail-container', '.message-row'),
  'comment notifications': layer(
    [...MESSAGES, '#commentNotificationEntry'],
    '#comment-notifications-container',
  ),
  'like notifications': layer([...MESSAGES, '#likeNotificationEntry'], '#like-notifications-container'),

  profile: screen([tab('profile')], '#userStatsCard'),
  library: screen(own('library'), '.library-card-title'),
  history: profilePage(own('history'), 'history', 'li'),
  favourites: profilePage(own('favorites'), 'favorites', 'li'),
  recordings: profilePage(own('my-read'), 'my-read', 'li'),
  applications: profilePage(own('applies'), 'applies'),
  ranking: layer([tab('profile'), '#listeningRankBadge'], '#userRankOverlay', 'td'),
  settings: profilePage(SETTINGS, 'settings'),
  notifications: profilePage(setting('通知'), 'notify'),
  playback: profilePage(setting('播放'), 'playback'),
  about: profilePage(setting('关于'), 'about'),
  contact: profilePage(setting('联系'), 'contact'),
  privacy: profilePage(setting('隐私'), 'privacy'),
  accounts: profilePage(setting('切换账号'), 'switch-account'),
  'sign in': layer([...setting('切换账号'), '#btn-switch-account-add'], '#loginModal'),
  'sign out': layer(setting('退出登录'), '#logoutConfirmDialog'),
  account: profilePage(setting('账号与安全'), 'account'),
  nickname: profilePage(account('昵称'), 'edit-nickname'),
  phone: profilePage(account('手机号'), 'change-phone'),
  email: profilePage(account('邮箱'), 'change-email'),
  password: profilePage(account('改密码'), 'change-password'),
  deletion: profilePage(account('注销账号'), 'delete-account'),
  staff: profilePage(setting('管理'), 'admin'),
  users: profilePage(staff('app-users'), 'app-users', 'td + td'),
  promoters: profilePage(staff('promoters'), 'promoters', 'td + td'),
  applicants: profilePage(staff('promoter-applies'), 'promoter-applies'),
  developer: profilePage(staff('dev-debug'), 'dev-debug'),
};

/**
 * Hidden matches are dropped before the first is taken. If three elements match and the first is
 * hidden, the second is used; in the other order the hidden one would be picked and a tap would
 * wait for it in vain. The locator is lazy: it searches the page anew each time it is used.
 */
export const shown = (page: Page, selector: string): Locator =>
  page.locator(selector).filter({ visible: true }).first();

/**
 * A replaced find decides only where the tap goes. The check for an active category and the wait
 * for the islands still use the page.
 */
interface Walk {
  /** For each step. */
  timeout?: number;
  /** Where a step is pressed, when not in the page. */
  find?(step: string): Locator;
}

/** An island may take a row's place just as that is found. Then the row is looked for again. */
async function tapShown(find: () => Locator, timeout = PATIENCE_MS): Promise<void> {
  // Set once, before the loop, so that further tries use up the same time instead of extending it.
  const ends = Date.now() + timeout;
  for (;;) {
    const left = ends - Date.now();
    try {
      // The await is needed: without it a failed tap would leave the function past the catch, and
      // no second try would follow. Calling find again gives the retry a fresh locator.
      return await find().tap({ timeout: Math.min(left, AGAIN_MS) });
    } catch (error) {
      // The time left was measured before the try. At 10 seconds or less, that try already had all
      // the rest, so its error is final. With the default 30 seconds, taps that each time out
      // start with about 30, 20 and 10 seconds left, and the third one throws.
      if (left <= AGAIN_MS) throw error;
    }
  }
}

/** Presses one after the other. */
export async function walk(
  page: Page,
  steps: string[],
  { timeout, find = step => shown(page, step) }: Walk = {},
): Promise<void> {
  // Strictly in order, since a step may open what the next one presses. For
  // '[data-home-page="video"]' the tap repeats until '[data-home-page="video"].is-active' is
  // visible; other steps fail the prefix test and are tapped once.
  for (const step of steps) {
    // The home page ignores a tap on a category while it still slides to the one before.
    do await tapShown(() => find(step), timeout);
    while (step.startsWith('[data-home-page') && !(await page.locator(`${step}.is-active`).isVisible()));
    // Also runs after the last step, so a caller that then looks for what the way shows does so
    // after this wait.
    await islandsSettled(page, timeout);
  }
}
