/** "评论我的" and "赞我的": what others did to the viewer's moments, ten at a time. */
import { accountId } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { onAccountChange } from '../kernel/page-events';
import { flag, probe } from '../kernel/probe';
import { flagOf, rowsOf, textOf } from '../kernel/text/ragged';
import { relativeTime } from '../kernel/text/relative-time';
import { shorten } from '../kernel/text/shorten';
import { wholeNumber } from '../kernel/text/whole-number';
import { paintEmpty, paintFailure, paintLoading } from './list-states';
import { ask, checkUserLogin, refusalOf, succeeded } from './message-api';
import { tellOtherPages } from './other-pages';
import { hasNotificationDot, loadNotificationCounts, type NotificationKind } from './read-marks';

export interface NotificationModule {
  initCommentNotificationsPage(): void;
  initLikeNotificationsPage(): void;
}

declare global {
  interface Window {
    NotificationModule?: NotificationModule;
  }
}

/**
 * One run through the list, from the first page on. Its identity matters: start puts a new object
 * into paging, and whoever waited for an answer compares its own with that and stops when they
 * differ.
 */
interface Paging {
  owner: number;
  /**
   * Moves by what the server has sent, repeated rows included, not by what is shown.
   */
  offset: number;
  hasMore: boolean;
  isLoading: boolean;
  /** A notification that arrives meanwhile pushes the last one shown onto the next page. */
  shown: Set<string>;
}

const KINDS = {
  comment: { actor: 'commenter', emptyText: '暂无评论通知' },
  like: { actor: 'liker', emptyText: '暂无点赞通知' },
};
const PAGE_SIZE = 10;
const NEAR_END_PX = 50;
const COMMENT_LENGTH = 20;

const loadingFoot = () => html`<div class="loading-more">加载中...</div>`;

function notificationElement(kind: NotificationKind, row: Record<string, unknown>): HTMLElement {
  const { actor } = KINDS[kind];
  const commented = row['parent_comment_id'] ? '回复了我的评论' : '评论了我的动态';
  const comment = shorten(textOf(row['comment_content']), COMMENT_LENGTH);
  const image = textOf(row['moment_image']);
  // Spreading splits by code point, so an emoji of two UTF-16 units isn't cut in half. At most
  // nine signs show, in lines of three: seven give 3, 3 and 1.
  const signs = [...textOf(row['moment_content'])];
  const lines = [0, 3, 6].map(at => html`<span>${signs.slice(at, at + 3).join('')}</span>`);
  return toElement(html`
    <button class="notification-item" type="button" data-moment-id="${wholeNumber(row['moment_id'])}">
      <span class="user-avatar"><img class="lmr-picture" src="${window.AvatarHelper!.getValidAvatarUrl(row[`${actor}_avatar`])}" alt=""></span>
      <span class="message-content">
        <span class="notification-who"><bdi class="lmr-cut">${textOf(row[`${actor}_username`]) || '用户'}</bdi> <span>${kind === 'like' ? '对我的动态点赞' : commented}</span></span>
        ${comment && html`<span class="notification-comment"><bdi>${comment}</bdi></span>`}
        <span class="notification-time">${relativeTime(row['created_at'])}</span>
      </span>
      ${
        image
          ? html`<img class="notification-moment lmr-picture" src="${window.LmrSocialMediaUrl!(image)}" alt="动态图片">`
          : signs.length > 0 && html`<span class="notification-moment">${lines}</span>`
      }
    </button>`);
}

/**
 * Binds one kind to its pane, which has to be in the document already, and gives the function that
 * opens it. The paging lives in this closure, so the two kinds don't disturb each other.
 */
function createPage(kind: NotificationKind): () => void {
  const pane = neededElement(`${kind}-notifications-container`);
  const list = pane.querySelector<HTMLElement>('.notification-list')!;
  let paging: Paging | undefined;

  async function markAllRead(): Promise<void> {
    const outcome = await ask(`api/mark-all-${kind}-notifications-read.php`, { body: {} });
    if (succeeded(outcome)) {
      tellOtherPages('notificationUpdated', `${kind}_`);
      void loadNotificationCounts();
    } else probe('message-list.notif', { reason: refusalOf(outcome) || 'mark-fail', key: `mark-${kind}` });
  }

  async function start(owner: number): Promise<void> {
    // Already loading, though the first query waits for markAllRead: a scroll meanwhile would
    // otherwise ask for the first page a second time.
    const mine: Paging = { owner, offset: 0, hasMore: true, isLoading: true, shown: new Set() };
    paging = mine;
    paintLoading(list, '加载中...');
    await markAllRead();
    if (paging === mine) await loadPage(mine);
  }

  async function loadPage(mine: Paging): Promise<void> {
    mine.isLoading = true;
    const query = `limit=${PAGE_SIZE}&offset=${mine.offset}`;
    const { answer, failure } = await ask(`api/get-${kind}-notifications.php?${query}`);
    if (paging !== mine) return;
    mine.isLoading = false;
    const rows = answer['notifications'];
    if (failure || !Array.isArray(rows)) {
      report(failure && failure !== 'refused' ? 'http' : 'fail');
      return showFailure(mine);
    }
    if (!mine.offset) list.replaceChildren();
    mine.offset += rows.length;
    // An empty page ends the list whatever hasMore says, or the same offset would be asked again
    // at each scroll near the end.
    mine.hasMore = rows.length > 0 && flagOf(answer['hasMore']);
    // A row is known by its whole JSON, so one with any changed field shows again. The filter is
    // done before the new rows are noted, so it compares with earlier pages only.
    const fresh = rowsOf(rows).filter(row => !mine.shown.has(JSON.stringify(row)));
    for (const row of fresh) mine.shown.add(JSON.stringify(row));
    setFoot(mine.hasMore ? loadingFoot() : null, fresh);
    if (!mine.shown.size) paintEmpty(list, KINDS[kind].emptyText);
    report(rows.length ? 'ok' : 'empty', rows.length);
    // On a tall screen ten rows leave nothing to scroll. A server that repeats a page is not asked on and on.
    if (fresh.length) loadNearEnd();
  }

  function setFoot(foot: ReturnType<typeof html> | null, above: Record<string, unknown>[] = []): void {
    // The old foot goes first, so that the new rows follow the old ones directly and the new foot
    // is last again.
    list.querySelector('.loading-more')?.remove();
    list.append(...above.map(row => notificationElement(kind, row)), ...(foot ? [toElement(foot)] : []));
  }

  function showFailure(mine: Paging): void {
    // The rows on screen stay, and the button asks for the same offset again, since hasMore is
    // still true.
    if (mine.offset) {
      setFoot(html`<button class="loading-more" type="button">加载失败，点击重试</button>`);
      return;
    }
    // Without a paging, open takes the path of a first visit, so the retry begins anew.
    paging = undefined;
    paintFailure(list, '加载失败', open);
  }

  function loadNearEnd(): void {
    const left = list.scrollHeight - list.scrollTop - list.clientHeight;
    // A hidden list has a clientHeight of 0 and would look like one at its end, loading page after
    // page. When shown, a scrollHeight of 800 with 400 visible loads from a scrollTop above 350.
    if (list.clientHeight && left < NEAR_END_PX) loadMore();
  }

  function loadMore(): void {
    if (paging?.hasMore && !paging.isLoading) void loadPage(paging);
  }

  function report(reason: string, n = 0): void {
    const key = kind.toUpperCase();
    probe('notify.list.load', { reason, n, empty: flag(!n), kind: key, key });
  }

  function open(): void {
    const viewer = checkUserLogin();
    if (!viewer) return;
    // A first visit, another viewer or a dot starts over. Otherwise the rows and the place in them
    // stay.
    if (paging?.owner !== viewer || hasNotificationDot(kind)) return void start(viewer);
    const shown = paging;
    // The dot may have yet to come.
    void loadNotificationCounts().then(() => {
      if (paging === shown && hasNotificationDot(kind)) void start(viewer);
    });
  }

  list.addEventListener('scroll', loadNearEnd, { passive: true });
  list.addEventListener('click', ({ target }) => {
    const tapped = (target as Element).closest('button');
    const momentId = wholeNumber(tapped?.dataset['momentId']);
    if (momentId > 0) window.switchToMomentDetailPage!(momentId);
    if (!tapped?.matches('.loading-more')) return;
    // The button goes before the query, so a second tap finds nothing to press.
    setFoot(loadingFoot());
    loadMore();
  });
  onAccountChange(() => {
    if (!paging || paging.owner === accountId()) return;
    // An answer still on its way for the old account now finds another paging and isn't painted.
    paging = undefined;
    list.replaceChildren();
    if (document.body.classList.contains(`show-${kind}-notifications`))
      window.LmrSocialMessage!.closeMessageRoot();
  });
  return open;
}

/**
 * Takes the place of the facade from message-entry.ts, whose fill then calls the openers made
 * here.
 */
export function installNotificationPages(): void {
  window.NotificationModule = {
    initCommentNotificationsPage: createPage('comment'),
    initLikeNotificationsPage: createPage('like'),
  };
}
