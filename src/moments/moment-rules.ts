/** What the viewer is offered. Whether it is allowed, the server decides. */

export function viewer() {
  window.UserHeader!.refreshStatus();
  return window.ViewerInfo!;
}

export const isViewer = (userId: number) => userId > 0 && userId === viewer().id;

/** For a comment, both its writer and the moment's author are owners. */
export const mayDelete = (...owners: number[]) =>
  viewer().id > 0 && (viewer().isAdminOrOwner || owners.some(isViewer));

export const mayBlock = (commenter: number, author: number) => isViewer(author) && !isViewer(commenter);

/** True for a member; a guest is told to sign in. */
export function needMember(tell: (text: string) => void): boolean {
  if (!viewer().isLoggedIn) tell('请先登录');
  return viewer().isLoggedIn;
}
