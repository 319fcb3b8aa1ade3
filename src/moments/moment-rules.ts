/** What the viewer is offered. Whether it is allowed, the server decides. */
import { accountId, isMember, isStaff } from '../kernel/account';

export const isViewer = (userId: number) => userId > 0 && userId === accountId();

/** For a comment, both its writer and the moment's author are owners. */
export const mayDelete = (...owners: number[]) => isMember() && (isStaff() || owners.some(isViewer));

export const mayBlock = (commenter: number, author: number) => isViewer(author) && !isViewer(commenter);

/** True for a member; a guest is told to sign in. */
export function needMember(tell: (text: string) => void): boolean {
  if (!isMember()) tell('请先登录');
  return isMember();
}
