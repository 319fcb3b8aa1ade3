/** A moment's own page. Every button acts on the moment that is painted, and on none while one loads. */
import { isMember } from '../../kernel/account';
import { buildSettings } from '../../kernel/build-settings';
import { neededElement } from '../../kernel/element';
import { html, paint } from '../../kernel/html';
import { onAccountChange } from '../../kernel/page-events';
import { probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { messageOf } from '../../kernel/request/message-of';
import { retryLine } from '../../kernel/retry-line';
import { wholeNumber } from '../../kernel/text/whole-number';
import { toast } from '../../kernel/toast';
import { createDialogLayer } from '../../native/layers/dialog-layer';
import { deleteMoment } from '../moment-actions';
import { addToCommentCount, changeCards } from '../moment-card';
import {
  authorButton,
  onAction,
  paintLiked,
  paintNote,
  picture,
  playWork,
  titleAndWork,
  visit,
} from '../moment-parts';
import { mayDelete, needMember } from '../moment-rules';
import { blockState, type Moment, Refused, readMoment, reasonOf, setLike } from '../moments-api';
import { createDetailTabs, tabsMarkup } from './detail-comments';
import { alertUser, createReplyBar } from './reply-bar';

const SLOW_MS = 2000;

const blockOf = (moment: Moment) => html`
  <div class="moment-detail">
    <div class="moment-header">${authorButton(moment, 'user-level-badge')}</div>
    ${titleAndWork(moment)}
    <div class="moment-content" dir="auto">${moment.content}</div>
    ${moment.image && html`<div class="moment-image">${picture(moment, '动态图片')}</div>`}
  </div>
  ${tabsMarkup(moment)}`;

/** Gives the function that opens it on a moment. */
export function createMomentDetail(): (id: string | number) => void {
  const page = neededElement('moment-detail-container');
  const area = neededElement('momentContentArea');
  const likeButtons = [...page.querySelectorAll<HTMLButtonElement>('[data-do="like"]')];
  const latest = createLatest();
  // Set as soon as a moment is asked for, while `moment` follows only when it has been read and is
  // null until then.
  let wantedId = 0;
  let moment: Moment | null = null;
  let isLiking = false;

  // Serves both a sent comment (1) and a deleted one (negative). The cards are told even when the
  // page has gone on to another moment.
  function countComments(id: number, added: number): void {
    addToCommentCount(id, added);
    if (id !== moment?.id) return;
    // Changed in place on purpose: the lists compare the moment by identity, and a new object
    // would make them drop answers still under way. A count of 2 with -3 added stops at 0.
    moment.commentCount = Math.max(moment.commentCount + added, 0);
    neededElement('commentCountBadge').textContent = String(moment.commentCount);
    void tabs.loadComments();
  }

  // `tabs` is declared below, but `countComments` reads it only once a comment was sent. The bar
  // has to come first, because the tabs are handed its functions.
  const bar = createReplyBar({ page, onSent: id => countComments(id, 1) });
  const tabs = createDetailTabs({
    area,
    moment: () => moment,
    reply: bar.replyTo,
    onLoaded: bar.commentsAre,
    onDeleted: countComments,
  });
  const share = createDialogLayer(neededElement('sharePanel'), 'moment-share', {
    kind: 'sheet',
    focus: '#shareOptionCopy',
  });
  const hideShare = () => void share.hide();

  // Also used with `disabled` for someone the author has blocked, who still sees whether they had
  // liked it.
  function setLikes(liked: boolean, disabled: boolean): void {
    for (const button of likeButtons) {
      paintLiked(button, liked);
      button.disabled = disabled;
    }
  }

  async function applyBlock(shown: Moment): Promise<void> {
    // Guests aren't asked about, nor is a moment without an author's id.
    const state = isMember() && shown.userId ? await blockState(shown.userId) : null;
    // After the wait another moment may be painted, and its buttons must stay usable.
    if (!state?.byThem || moment !== shown) return;
    setLikes(shown.likes.mine, true);
    bar.setBlocked(true);
  }

  // The order matters: the lists read `moment()`, so it is set first, and they look up elements
  // that `paint` puts into the area.
  function show(shown: Moment): void {
    moment = shown;
    setLikes(shown.likes.mine, false);
    neededElement('shareOptionDelete').hidden = !mayDelete(shown.userId);
    paint(area, blockOf(shown));
    changeCards(shown.id, { likes: shown.likes, commentCount: shown.commentCount });
    // Not waited for, so the time that `load` measures covers the record and its painting but not
    // the lists.
    void Promise.all([applyBlock(shown), tabs.loadComments(), tabs.loadLikes()]);
  }

  async function load(): Promise<void> {
    // The id is held here because `wantedId` may change during the wait.
    const [id, current, began] = [wantedId, latest.begin(), Date.now()];
    const report = (fields: object) => probe('moment.detail.load', { id, key: String(id), ...fields });
    try {
      const found = await readMoment(id);
      if (!current()) return;
      show(found);
      if (Date.now() - began >= SLOW_MS) report({ reason: 'slow', ms: Date.now() - began });
    } catch (error) {
      if (!current()) return;
      moment = null;
      // What the server refuses, as a deleted moment, it refuses again.
      const refusal = reasonOf(error, '');
      // A refusal is painted as it stands, with no way to retry. Anything else gets a retry line
      // that opens the wanted moment.
      if (refusal) paintNote(area, refusal);
      else area.replaceChildren(retryLine('加载失败', () => open(wantedId)));
      // Refusals are answers of the server and aren't logged; other errors are, cut to 80
      // characters.
      if (!(error instanceof Refused)) report({ reason: 'http', err: messageOf(error).slice(0, 80) });
    }
  }

  // Takes back all that belonged to the last moment, including a block. `open` sets `wantedId`
  // before calling this, since the bar is turned to it here.
  function clear(): void {
    // An answer still on its way is then no longer current and won't be shown.
    latest.drop();
    moment = null;
    // A like sent for the moment just left must not hold up one on the next.
    isLiking = false;
    hideShare();
    setLikes(false, false);
    bar.setBlocked(false);
    bar.turnTo(wantedId);
    paintNote(area, '加载中...');
  }

  function open(id: string | number): void {
    wantedId = wholeNumber(id);
    clear();
    void load();
  }

  async function like(): Promise<void> {
    const shown = moment;
    if (!shown || isLiking || !needMember(alertUser)) return;
    isLiking = true;
    try {
      const likes = await setLike(shown.id, !shown.likes.mine);
      // The cards get the answer even if the page shows something else by now.
      changeCards(shown.id, { likes });
      // It may have been left and opened again meanwhile.
      if (moment?.id === shown.id) {
        // Written into the same object, so that lists loading for it stay current.
        moment.likes = likes;
        setLikes(likes.mine, false);
        void tabs.loadLikes();
      }
    } catch (error) {
      const why = reasonOf(error, '操作失败', '操作失败，请重试');
      // A block is recognised by the server's wording. It locks the like button and is told in a
      // toast, other failures in an alert.
      const isBlocked = why.includes('拉黑');
      if (isBlocked && moment === shown) setLikes(shown.likes.mine, true);
      (isBlocked ? toast : alertUser)(why);
    }
    isLiking = false;
  }

  onAction(page, {
    visit,
    like,
    play: () => playWork(moment!),
    // The sheet opens only over a painted moment and `clear` hides it, so its actions can go by
    // `wantedId`.
    share: () => moment && share.show(),
    'hide-share': hideShare,
    async copy() {
      const link = `${buildSettings.publicOrigin}/moment-detail.php?id=${wantedId}`;
      if (!(await window.LumoraNativeApp!.copyText(link))) return toast('复制失败，请手动复制链接');
      toast('链接已复制到剪贴板');
      hideShare();
    },
    async delete() {
      const id = wantedId;
      probe('moment.delete', { reason: 'share-click', id, key: String(id) });
      hideShare();
      // After the deletion the page is left only if it is still visible and still on this moment.
      if (!(await deleteMoment(id, 'detail')) || page.hidden || wantedId !== id) return;
      window.goBack!();
      window.switchToMomentsPage!();
    },
  });
  // Likes, deletion and blocks depend on who is looking, so a visible page is read again. A hidden
  // one is only emptied.
  onAccountChange(() => {
    if (page.hidden) clear();
    else open(wantedId);
  });
  return open;
}
