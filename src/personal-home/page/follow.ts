/** Following, the lists of who follows whom, and the way into a private talk. */
import { isMember, mayWriteToAll } from '../../kernel/account';
import { neededElement } from '../../kernel/element';
import { html, paint } from '../../kernel/html';
import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { switchOnce } from '../../kernel/request/send-once';
import { retryLine } from '../../kernel/retry-line';
import { flagOf, rowsOf, textOf } from '../../kernel/text/ragged';
import { wholeNumber } from '../../kernel/text/whole-number';
import { toast } from '../../kernel/toast';
import { avatar, onAction, paintNote, visit } from '../../moments/moment-parts';
import { isViewer } from '../../moments/moment-rules';
import { postFields, type Raw, Refused, read, reasonOf, toEntry } from '../../moments/moments-api';
import { createDialogLayer } from '../../native/layers/dialog-layer';
import type { TargetUser } from './home-hero';

/**
 * The keys are also the kind that is sent to the server and reported, so they can't be renamed
 * here alone.
 */
const LISTS = {
  followers: { title: '粉丝', empty: '还没有粉丝', button: 'btnFollowFollowers' },
  following: { title: '关注', empty: '还没有关注的人', button: 'btnFollowFollowing' },
};
type Kind = keyof typeof LISTS;

function createFollowList(target: () => TargetUser) {
  const sheet = neededElement('follow-list-overlay');
  const body = neededElement('follow-list-body');
  const layer = createDialogLayer(sheet, 'follow-list', {
    kind: 'page',
    focus: '#follow-list-close',
    // Dropping the turn keeps a late answer from filling a list that has been closed.
    onHide() {
      latest.drop();
      body.replaceChildren();
    },
  });
  // Declared below the layer whose onHide uses it. That works because onHide runs when the sheet
  // is hidden, after this line has run.
  const latest = createLatest();
  let kind: Kind = 'followers';

  const close = () => void layer.hide();

  // Reads the target and the kind when it runs, so the retry line can call it again without
  // arguments.
  async function load(): Promise<void> {
    const current = latest.begin();
    paintNote(body, '加载中…', 'follow-list-empty empty-state');
    const answer = await read('follow/list.php', { user_id: target().id, kind }).catch(() => null);
    if (!current()) return;
    // An entry without an id is dropped, because its row would have nobody to visit.
    const people = rowsOf(answer?.['items'])
      .map(toEntry)
      .filter(({ id }) => id);
    const rows = people.map(
      person =>
        html`<button class="follow-list-row" type="button" data-do="visit" data-user="${person.id}">${avatar(person, 'moment-avatar')}<bdi>${person.name}</bdi></button>`,
    );
    // Failure is tested first: without an answer there are no rows either, and it would pass for
    // an empty list.
    if (!answer) body.replaceChildren(retryLine('加载失败', load));
    else if (rows.length) paint(body, html`${rows}`);
    else paintNote(body, textOf(answer['empty']) || LISTS[kind].empty, 'follow-list-empty empty-state');
    const reason = !answer ? 'http' : rows.length ? 'ok' : 'empty';
    probe('follow.list.load', { reason, n: rows.length, empty: flag(!rows.length), kind, key: kind });
  }

  for (const [name, { title, button }] of Object.entries(LISTS)) {
    neededElement(button).addEventListener('click', () => {
      // Set before load, which takes the request, the empty text and the report from it.
      kind = name as Kind;
      neededElement('follow-list-title').textContent = title;
      layer.show();
      void load();
    });
  }
  onAction(sheet, {
    close,
    // The list closes before the visit, so that it does not stay over the home that opens.
    visit(button) {
      close();
      visit(button);
    },
  });
  return { close };
}

const readCounts = (user_id: number) => read('follow/counts.php', { user_id });
/** The answer to a tap has another word for it. */
const isFollowed = (answer: Raw | null) => flagOf(answer?.['following'] ?? answer?.['is_following']);

export function createFollow(target: () => TargetUser) {
  const toggle = neededElement<HTMLButtonElement>('followToggleBtn');
  const list = createFollowList(target);
  // Until a first load hands in its own check, nothing counts as shown, and the answer to a tap
  // would not be painted.
  let isShown = () => false;

  /** The button flips what the server has, so it waits until that is known. */
  function paintFollowCounts(answer: Raw | null): void {
    // Dashes mean not known, as opposed to a real 0.
    const count = (field: string) => (answer ? String(wholeNumber(answer[field])) : '--');
    neededElement('followFollowingN').textContent = count('following_count');
    neededElement('followFollowersN').textContent = count('follower_count');
    // The class that toggle sets is also the state that flip reads back, so the word and the next
    // action stay in step.
    toggle.textContent = toggle.classList.toggle('is-on', isFollowed(answer)) ? '已关注' : '关注';
    toggle.disabled = answer === null;
  }

  // The button is off from the request until its outcome. Success turns it on again through
  // paintFollowCounts, failure at the end of the catch.
  async function flip(): Promise<void> {
    // Both are held from the moment of the tap. If user 7 is tapped and the page moves on to user
    // 9, the answer still belongs to 7, and its check keeps it off the page of 9.
    const [userId, current] = [target().id, isShown];
    const on = !toggle.matches('.is-on');
    // Its own `on` hides the outer one: it is the state reached, not the one wished for, and stays
    // false on failure. A guest gets the login whether noticed here or by the server.
    const report = (reason: string, on = false) => {
      probe('follow.toggle', { reason, on: flag(on), userId, n: 1, empty: 0, key: String(userId) });
      if (reason === 'guest') window.UserHeader!.showLoginModal();
    };
    if (!isMember()) return report('guest');
    toggle.disabled = true;
    try {
      // The toggle request carries only the user id, not the wished state. The wish, the test for
      // it and the way to read the counts are therefore handed over beside it.
      const answer = await switchOnce({
        what: ['follow', userId],
        on,
        isOn: isFollowed,
        flip: () => postFields('follow/toggle.php', { user_id: userId }),
        read: () => readCounts(userId),
      });
      if (current()) paintFollowCounts(answer);
      report('ok', isFollowed(answer));
    } catch (error) {
      // Only a refusal carries a reason from the server. A refusal without one and every other
      // error are reported as missing.
      const reason = (error instanceof Refused && textOf(error.answer['reason'])) || 'missing';
      report(reason);
      if (reason !== 'guest') toast(reasonOf(error, '操作失败', '操作失败，请重试'));
      // If the page has moved on, the button belongs to another user, whose own counts decide when
      // it may be used.
      if (current()) toggle.disabled = false;
    }
  }

  toggle.addEventListener('click', () => void flip());
  neededElement('messageButton').addEventListener('click', () =>
    window.switchToMessageDetailPage!(target().id),
  );

  return {
    paintActions(): void {
      const { id, level, onlySystemMessages } = target();
      const mayWrite = isMember() && (!onlySystemMessages || mayWriteToAll());
      // An undefined level means that the user is not loaded yet, and so whether they take
      // messages is not known.
      neededElement('messageButtonContainer').hidden = level === undefined || isViewer(id);
      neededElement('messageButton').hidden = !mayWrite;
    },
    // The null answer puts dashes for the counts and turns the button off until the next user's
    // counts arrive.
    clear(): void {
      list.close();
      paintFollowCounts(null);
    },
    async load(current: () => boolean): Promise<void> {
      // Set before the request, so that a tap made from now on is tied to this load.
      isShown = current;
      const answer = await readCounts(target().id).catch(() => null);
      if (!current()) return;
      paintFollowCounts(answer);
      if (!answer) neededElement('heroFailed').hidden = false;
    },
  };
}
