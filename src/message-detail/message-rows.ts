/** The bubbles of a thread, with a time wherever the talk paused. */
import { viewerAvatar } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { dashedDate } from '../kernel/text/relative-time';
import { avatarSources } from '../messages/avatar-cache';
import { paintEmpty } from '../messages/list-states';
import { type PrivateMessage, timeOf } from '../messages/records';
import type { Thread } from '../messages/thread-state';

const PAUSE_MS = 5 * 60_000;
/** A reader who is further from the end than this is reading older messages. */
const NEAR_END_PX = 120;
/** How long a glide to the end may take. */
const GLIDE_MS = 600;
const REPORT = /^从.*页报错/s;
const FULL_REPORT = /^从(.+?)页报错(?: +\[track_id:(\d+)\])?(?: +\[from:\w+\])?$/;

/** What each row on the page shows. */
const shownBy = new WeakMap<Element, PrivateMessage>();
let followedAt = 0;

export const content = () => neededElement('messageContent');

export function distanceToEnd(): number {
  const { scrollHeight, scrollTop, clientHeight } = content();
  return scrollHeight - scrollTop - clientHeight;
}

export function scrollToLatest(smooth = false): void {
  const glides = smooth && !matchMedia('(prefers-reduced-motion: reduce)').matches;
  content().scrollTo({ top: content().scrollHeight, behavior: glides ? 'smooth' : 'auto' });
}

/** Paints all anew, and shows the end. */
export function renderMessages(thread: Thread): void {
  if (!thread.messages.length) return paintEmpty(content(), '暂无消息，开始对话吧');
  const head = thread.isCut ? [toElement(html`<div class="loading-more">加载中...</div>`)] : [];
  content().replaceChildren(...head, renderList(thread, 0, false));
  scrollToLatest();
}

/** Paints what has come above the first row. Who reads there keeps the place. */
export function renderOlder(thread: Thread): void {
  const left = distanceToEnd();
  const first = shownBy.get(content().querySelector('.message-row')!);
  const older = thread.messages.slice(
    0,
    thread.messages.findIndex(({ id }) => id === first?.id),
  );
  content()
    .querySelector('.loading-more')
    ?.replaceWith(renderList({ ...thread, messages: older }, 0, false));
  updateMessages(thread);
  content().scrollTop = content().scrollHeight - content().clientHeight - left;
}

/** Paints only what the page lacks: the rows that are right stay, with their pictures and a selection in them. */
export function updateMessages(thread: Thread): void {
  const rows = [...content().querySelectorAll('.message-row')];
  if (!rows.length) return renderMessages(thread);
  const { messages, viewer } = thread;
  let kept = 0;
  for (const row of rows) {
    const [shown, message] = [shownBy.get(row), messages[kept]];
    if (!message || shown?.id !== message.id || shown.content !== message.content) break;
    if (message.is_read && !shown.is_read) row.querySelector('.message-unread')?.remove();
    kept++;
  }
  if (kept === rows.length && kept === messages.length) return;
  if (!kept) return renderMessages(thread);

  const follows = isFollowing() || messages[messages.length - 1]!.sender_id === viewer;
  while (rows[kept - 1]!.nextSibling) content().lastChild!.remove();
  content().append(renderList(thread, kept, true));
  if (!follows) return;
  followedAt = Date.now();
  scrollToLatest(true);
}

const isFollowing = () =>
  !isSelecting() && (Date.now() - followedAt < GLIDE_MS || distanceToEnd() < NEAR_END_PX);

/** The text would slide away from under the finger that selects it. */
function isSelecting(): boolean {
  const selection = getSelection();
  return selection?.isCollapsed === false && content().contains(selection.anchorNode);
}

function renderList(thread: Thread, from: number, slides: boolean): DocumentFragment {
  const fragment = document.createDocumentFragment();
  const blankRow = createBlankRows(thread, slides);
  let lastTime = timeOf(thread.messages[from - 1]?.created_at ?? '');
  for (const message of thread.messages.slice(from)) {
    const time = timeOf(message.created_at);
    if (time - lastTime > PAUSE_MS) fragment.append(divider(new Date(time)));
    lastTime = time || lastTime;

    const isMine = message.sender_id === thread.viewer;
    const row = blankRow(isMine, message.avatar);
    if (message.id) row.setAttribute('data-message-id', String(message.id));
    const bubble = row.lastChild!.firstChild as HTMLElement;
    fillBubble(bubble, message.content);
    if (isMine && !message.is_read) bubble.append(withText('span', 'message-unread', '未读'));
    shownBy.set(row, message);
    fragment.append(row);
  }
  return fragment;
}

/** Copying a row is far cheaper than parsing a thousand. */
function createBlankRows(thread: Thread, slides: boolean) {
  const sourceOf = avatarSources(thread.viewer);
  const ownAvatar = viewerAvatar();
  const blanks = new Map<string, HTMLElement>();
  return (isMine: boolean, given: string) => {
    const [side, avatar] = isMine ? ['mine', ownAvatar] : ['other', thread.avatar || given];
    const blank =
      blanks.get(side + avatar) ??
      toElement(
        html`<div class="message-row ${side}${slides && ' is-slide'}"><div class="message-avatar"><img class="lmr-picture" src="${sourceOf(avatar)}" alt="头像"></div><div class="message-bubble-container"><div class="message-bubble" dir="auto"></div></div></div>`,
      );
    blanks.set(side + avatar, blank);
    return document.importNode(blank, true);
  };
}

/** A member reports a faulty work by a message of a fixed form, whose title leads to the work. */
function fillBubble(bubble: HTMLElement, given: string | null): void {
  const text = given?.trim();
  bubble.textContent = given === null ? '[未定义消息内容]' : text ? given : '[空消息内容]';
  if (!text || !REPORT.test(text)) return;
  bubble.classList.add('error-report-bubble');
  const [, title, workId] = FULL_REPORT.exec(text) ?? [];
  if (!title) return;
  const link = withText('button', 'error-report-link', title);
  link.onclick = () => {
    window.LmrSocialMessage!.closeMessageRoot();
    if (workId) window.LmrPlayTrackFromMoment!(workId, title);
    else window.switchToSearchPage!(title);
  };
  bubble.replaceChildren('从', link, '页报错');
}

function divider(date: Date): HTMLElement {
  const yesterday = new Date();
  yesterday.setDate(yesterday.getDate() - 1);
  const day = dashedDate(date);
  const label = day === dashedDate(new Date()) ? '今天' : day === dashedDate(yesterday) ? '昨天' : day;
  return withText('div', 'time-tip', `${label} ${date.toTimeString().slice(0, 5)}`);
}

function withText(tag: string, className: string, textContent: string): HTMLElement {
  return Object.assign(document.createElement(tag), { className, textContent });
}
