/** Blocking the peer, and the lock on the text box when the peer takes no messages. */
import { mayWriteToAll, watchAccount } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { isPlainObject } from '../kernel/is-plain-object';
import { flag, probe } from '../kernel/probe';
import { sentenceOf } from '../kernel/request/message-of';
import { flagOf } from '../kernel/text/ragged';
import { toast } from '../kernel/toast';
import { ask, refusalOf, succeeded } from '../messages/message-api';
import { currentThread, isOpen, type Thread } from '../messages/thread-state';
import { lockComposer } from './composer';

const menuButton = () => neededElement('headerMenuBtn');
const menu = () => neededElement('headerMenuDropdown');
const menuItem = () => neededElement('messageDetailBlockMenuItem');

/**
 * Threads with a request under way. A second click meanwhile does nothing, so a block and an
 * unblock can't overtake each other.
 */
const toggling = new WeakSet<Thread>();
/** Threads whose user has blocked or unblocked: a check that was asked before knows less. */
const toggled = new WeakSet<Thread>();

/**
 * Paints what the thread already knows, then starts two checks that don't wait for each other and
 * repaint as they answer. It also runs when the peer already shown is opened again, which
 * refreshes both.
 */
export function initBlockFeature(thread: Thread): void {
  showMenu(false);
  paintBlockChrome(thread);
  void checkBlockStatus(thread);
  void checkDmLock(thread);
}

function paintBlockChrome(thread: Thread): void {
  // The checks may answer after the user has moved on. Their results stay in the thread, but the
  // pane isn't touched.
  if (!isOpen(thread)) return;
  const { isBlocked, blockedBy, dmLocked } = thread;
  neededElement('blockedBadge').classList.toggle('show', isBlocked);
  menuItem().textContent = isBlocked ? '取消拉黑' : '拉黑';
  lockComposer(blockedBy ? '对方已拉黑你，无法发送消息' : dmLocked ? '对方只接收系统消息' : '');
}

async function checkBlockStatus(thread: Thread): Promise<void> {
  const { answer } = await ask(`api/block-user.php?action=check&target_user_id=${thread.peer}`);
  if (!flagOf(answer['success'])) return;
  // Only the user's own block can be outdated by a toggle, so the peer's block is taken from the
  // answer in either case.
  if (!toggled.has(thread)) thread.isBlocked = flagOf(answer['i_blocked']);
  thread.blockedBy = flagOf(answer['blocked_by']);
  paintBlockChrome(thread);
}

async function checkDmLock(thread: Thread): Promise<void> {
  // For such an account nothing is asked, and dmLocked keeps the false it was created with.
  if (mayWriteToAll()) return;
  const { ok, data } = (await ask(`api/get-target-user-info.php?uid=${thread.peer}`)).answer;
  if (!ok || !isPlainObject(data)) return;
  thread.dmLocked = data['dm_allow'] === 'system';
  paintBlockChrome(thread);
}

async function toggleBlock(): Promise<void> {
  const thread = currentThread();
  if (!thread || !isOpen(thread)) return toast('无法获取用户信息');
  if (toggling.has(thread)) return;
  const blocks = !thread.isBlocked;
  const action = blocks ? 'block' : 'unblock';
  const body = new FormData();
  body.set('action', action);
  body.set('blocked_user_id', String(thread.peer));
  toggling.add(thread);
  const sameAccount = watchAccount();
  const outcome = await ask('api/block-user.php', { body });
  // Released before the account is compared, so that a change of account can't leave the thread
  // stuck as busy.
  toggling.delete(thread);
  if (!sameAccount()) return;

  const key = String(thread.peer);
  if (!succeeded(outcome)) {
    toast(sentenceOf(refusalOf(outcome), outcome.failure === 'refused' ? '操作失败' : '操作失败，请重试'));
    return probe('message.block', { reason: 'fail', key });
  }
  // The user may have left the thread or opened it anew during the request. The peer is compared
  // rather than the object, so the new state reaches the thread that is current now.
  const open = currentThread();
  if (open?.peer === thread.peer) {
    open.isBlocked = blocks;
    toggled.add(open);
    paintBlockChrome(open);
  }
  toast(blocks ? '拉黑成功' : '取消拉黑成功');
  probe('message.block', { reason: action, key, iBlocked: flag(blocks), blockedBy: flag(thread.blockedBy) });
}

function showMenu(shown: boolean): void {
  // Focus returns to the button before the menu closes, so a keyboard user isn't left on an item
  // that is gone.
  if (!shown && menu().contains(document.activeElement)) menuButton().focus();
  menu().classList.toggle('show', shown);
  menuButton().setAttribute('aria-expanded', String(shown));
  if (shown) menuItem().focus();
}

export function bindBlockMenu(pane: HTMLElement): void {
  menuItem().addEventListener('click', () => void toggleBlock());
  // One listener opens and closes: a click on the button flips the menu, and a click elsewhere in
  // the pane yields false and closes it.
  pane.addEventListener('click', ({ target }) => {
    showMenu(menuButton().contains(target as Node) && !menu().classList.contains('show'));
  });
  menu().addEventListener('keydown', event => {
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    showMenu(false);
  });
}
