/** Deleting and blocking, the same on a card, on a moment's own page and on a personal home. */
import { probe } from '../kernel/probe';
import { toast } from '../kernel/toast';
import { confirmAction, confirmDialog } from './confirm-dialog';
import { mayBlock } from './moment-rules';
import { act, actOn, type Entry, Refused, reasonOf, setBlocked } from './moments-api';

/** Where it happens. The log tells the three apart. */
export type Place = 'list' | 'detail' | 'home';

const ASK_MOMENT = '确定要删除这条动态吗？删除后将无法恢复，包括所有评论和点赞。';
const ASK_COMMENT = '确定要删除这条评论吗？删除后将无法恢复，包括所有子评论。';
const ASK_AND_BLOCK = '确定要删除这条评论吗？也可以同时拉黑对方，拉黑后对方无法再评论你的动态。';

export const tellerOf = (place: Place) => (place === 'home' ? (text: string) => alert(text) : toast);

const reasonAt = (place: Place, word: string) => (place === 'detail' ? word : `${place}-${word}`);

function report(name: string, id: number, reason: string, key = String(id)): void {
  probe(name, { reason, id, key });
}

/** The server's sentence, else "…-fail" for a refusal and "…-err" for a request that failed. */
const outcomeOf = (error: unknown, stem: string) =>
  error instanceof Refused ? error.message || `${stem}-fail` : `${stem}-err`;

/** True when it is gone, from the server and from every list. */
export async function deleteMoment(id: number, place: Place): Promise<boolean> {
  const isHome = place === 'home';
  const stem = place === 'detail' ? 'moment' : place;
  if (!isHome) report('moment.delete', id, reasonAt(place, 'tap'));
  if (!(await (isHome ? confirmAction(ASK_MOMENT) : confirmDialog(ASK_MOMENT, '确认删除动态')))) {
    if (!isHome) report('moment.delete', id, reasonAt(place, 'cancel'));
    return false;
  }
  try {
    await actOn(id, 'delete');
  } catch (error) {
    report('moment.delete', id, outcomeOf(error, stem));
    tellerOf(place)(reasonOf(error, '删除失败', '删除失败，请重试'));
    return false;
  }
  report('moment.delete', id, `${stem}-ok`, isHome ? String(id) : reasonAt(place, `ok-${id}`));
  window.LmrMarkMomentDeleted!(id);
  if (isHome) return true;
  window.reloadMomentsList?.();
  toast('动态删除成功');
  return true;
}

/** True when it is gone. The moment's author may block its writer at the same time. */
export async function deleteComment({ id, userId }: Entry, author: number, place: Place): Promise<boolean> {
  const tell = tellerOf(place);
  const choice = await (mayBlock(userId, author)
    ? confirmDialog(ASK_AND_BLOCK, '确认删除评论', { confirmText: '仅删除', extraText: '删除并拉黑' })
    : confirmDialog(ASK_COMMENT, '确认删除评论'));
  if (!choice) return false;
  try {
    await act('delete_comment', { comment_id: id });
  } catch (error) {
    report('moment.delete', id, outcomeOf(error, reasonAt(place, 'comment')));
    tell(reasonOf(error, '删除失败', '删除失败，请重试'));
    return false;
  }
  if (choice !== 'block') {
    report('moment.delete', id, reasonAt(place, 'comment-ok'));
    if (place !== 'home') tell('评论删除成功');
    return true;
  }
  try {
    await setBlocked(userId, true);
    report('moment.delete.block', id, reasonAt(place, 'ok'));
    tell('已删除并拉黑');
  } catch (error) {
    report('moment.delete.block', id, outcomeOf(error, reasonAt(place, 'block')));
    tell('评论已删除，拉黑失败');
  }
  return true;
}

export const blockWord = (isBlocked: boolean) => (isBlocked ? '取消拉黑' : '拉黑');

/** `effect` ends the sentence "拉黑后，该用户将无法…". */
export const blockQuestion = (name: string, isBlocked: boolean, effect: string) =>
  `确定要${blockWord(isBlocked)}用户 "${name}" 吗？${isBlocked ? '' : `拉黑后，该用户将无法${effect}。`}`;

/** True when the server has agreed. */
export async function flipBlock(userId: number, isBlocked: boolean): Promise<boolean> {
  try {
    await setBlocked(userId, !isBlocked);
    return true;
  } catch (error) {
    const word = blockWord(isBlocked);
    toast(reasonOf(error, `${word}失败`, `${word}失败，请重试`));
    return false;
  }
}
