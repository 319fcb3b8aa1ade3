/** A member's own page. One layer serves everybody, so nothing of the last user may stand while the next one loads. */
import { viewerName } from '../../kernel/account';
import { neededElement } from '../../kernel/element';
import { onAccountChange } from '../../kernel/page-events';
import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { messageOf } from '../../kernel/request/message-of';
import { retryLine } from '../../kernel/retry-line';
import { rowsOf } from '../../kernel/text/ragged';
import { createCardList } from '../../moments/card-list';
import { onAction, paintNote } from '../../moments/moment-parts';
import { isViewer } from '../../moments/moment-rules';
import { BadAnswer, momentsOf, type Raw, Refused, read, readPage } from '../../moments/moments-api';
import { createBehaviourLog } from './behaviour-log';
import { createFollow } from './follow';
import { loadTotals, paintHero, reportHeroLayout, type TargetUser, toTargetUser } from './home-hero';
import { createUserMenu } from './user-menu';

/** Gives the function that opens it on a user. */
export function createPersonalHome(): (userId: number) => void {
  const page = neededElement('personal-home-container');
  const list = neededElement('userMomentsBody');
  const latest = createLatest();
  const cards = createCardList(list, 'home');
  // Id 0 stands for nobody. The object is always replaced and never changed in place, because the
  // user menu compares objects to see whether the page has moved on.
  let target: TargetUser = { id: 0 };

  // The parts get a function and not the object, since each load puts a new object in its place.
  const follow = createFollow(() => target);
  const menu = createUserMenu(() => target, load);
  const log = createBehaviourLog(() => target.id);

  function loadMoments(uid: number, current: () => boolean): void {
    const askedAt = performance.now();
    // The cards start afresh with each answer. The kept answer comes in with time 0, while the
    // fresh one is passed alone by then() and so takes the time at which it was asked for.
    const show = (answer: Raw, asked = askedAt) => {
      if (!current()) return;
      cards.restart();
      for (const moment of momentsOf(answer)) cards.name(moment, asked);
      cards.paint(true);
    };
    const answer = readPage('moments.php', { action: 'user_list', user_id: uid }, 2, 'phome');
    // On a reload of the same user the cards are already there, and neither the loading note nor
    // an older kept answer may replace them.
    const isOpen = list.querySelector('article') !== null;
    if (!isOpen) paintNote(list, '加载中...');
    if (!isOpen && answer.kept) show(answer.kept, 0);
    answer.fresh.then(show, error => {
      // Cards that stand there stay.
      if (!current() || list.querySelector('article')) return;
      const reason = error instanceof Refused ? '加载失败' : '加载失败，请重试';
      // The retry loads the whole page again, not just this list.
      list.replaceChildren(retryLine(reason, load));
      probe('personal-home.moments', { reason: messageOf(error) || 'fail', uid, key: `ph-mo-${uid}` });
    });
  }

  async function loadUser(uid: number, current: () => boolean): Promise<void> {
    const report = (fields: object) => probe('personal-home.open', { uid, key: 'ph-open', ...fields });
    try {
      // rowsOf takes a list, so the single object is wrapped in one. If nothing usable comes out,
      // it is treated like a failed request.
      const [data] = rowsOf([(await read('get-target-user-info.php', { uid }))['data']]);
      if (!data) throw new Error('获取用户信息失败');
      if (!current()) return;
      target = toTargetUser(uid, data);
      report({ reason: target.name ? 'ok' : 'no-name', hasName: flag(target.name) });
    } catch (error) {
      // The failure of an outdated request must not mark the user who is shown now.
      if (!current()) return;
      const facts = error instanceof BadAnswer ? error.facts : { http: 0, bodyHead: '' };
      report({ reason: messageOf(error) || 'info-fail', ...facts });
      // Everything known so far is kept, so a failed reload adds the failure line without blanking
      // the name and picture.
      target = { ...target, hasFailed: true };
    }
    // Reached after success and failure alike; only an outdated answer returns before it.
    paintTarget();
    reportHeroLayout(uid);
  }

  function paintTarget(): void {
    paintHero(target);
    follow.paintActions();
    menu.paintMenu();
  }

  // The order matters. The turn is dropped first, so that no late answer paints over the blank
  // page, and the target is set next, because the calls after it read it. One's own name is known
  // at once, but without a level the rest still counts as unknown.
  function clear(id: number): void {
    latest.drop();
    target = isViewer(id) ? { id, name: viewerName() } : { id };
    paintTarget();
    menu.clear();
    follow.clear();
    log.reset();
    list.replaceChildren();
    neededElement('momentsTitle').textContent = isViewer(id) ? '我的动态' : 'TA的动态';
    page.querySelector('.lmr-scroll')!.scrollTop = 0;
  }

  /** What stands there stays until the answers come. */
  function load(): void {
    const { id } = target;
    // One check serves all four requests, so the next load or clear outdates them together. They
    // run side by side, and one that fails does not stop the others.
    const current = latest.begin();
    neededElement('heroFailed').hidden = true;
    void loadUser(id, current);
    void follow.load(current);
    loadTotals(id, current);
    loadMoments(id, current);
  }

  function open(id: number): void {
    clear(id);
    load();
  }

  onAction(page, { retry: load });
  // What the page offers depends on who is signed in. A visible page is loaded anew; a hidden one
  // is emptied to id 0, so that its next opening can't take it for complete.
  onAccountChange(() => (page.hidden ? clear(0) : open(target.id)));

  return id => {
    // Back from a thread, the page is as it was left. One's own changes with what one does elsewhere.
    const isWhole = target.level !== undefined && list.querySelector('article') !== null;
    // Without a level or a card the page is not whole, so a user who has no moments is loaded from
    // scratch each time.
    if (id !== target.id || !isWhole) open(id);
    else if (isViewer(id)) load();
  };
}
