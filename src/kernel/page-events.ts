/** The events that rooms send one another through the document. */

/** Event name → its `detail`. */
export interface PageEvents {
  /** Someone has signed in, or the account was switched. The user record is already the new one. `isReturn`: 添加账号 was given up. */
  'lumora-login-success': object;
  /** The user has signed out. The record is already a guest's. */
  'lumora-auth-guest': undefined;
  /** The member is no longer the page's user, by whatever road: also an expired session, or 添加账号. */
  'lmr-account-left': undefined;
  /** A sign-out is through on the server too. */
  'lumora-auth-changed': undefined;
  /** The server has said who the user is. At the start the page may not have known. */
  'lmr-user-confirmed': undefined;
  /** The cloud has brought positions from another phone. */
  'lmr-positions-pulled': undefined;
  'lmr-login-modal-open': undefined;
  'lmr-login-modal-close': undefined;
  /** Sent by the shell: the tag key of its own player page was pressed. */
  'lmr-random-pick': undefined;
  /** A new revision of the app lies on the phone. */
  'lmr-update-applied': undefined;
  'lmr-toast': string;
  /** The server has got or lost one of the user's recordings. */
  'lmr-takes-changed': undefined;
}

type Detail<Name extends keyof PageEvents> = PageEvents[Name] extends undefined ? [] : [PageEvents[Name]];

export function emitPageEvent<Name extends keyof PageEvents>(name: Name, ...[detail]: Detail<Name>): void {
  document.dispatchEvent(new CustomEvent(name, { detail }));
}

export function onPageEvent<Name extends keyof PageEvents>(
  name: Name,
  listener: (detail: PageEvents[Name]) => void,
  options?: AddEventListenerOptions,
): void {
  document.addEventListener(name, event => listener((event as CustomEvent).detail), options);
}

/** After every sign-in, switch of accounts, sign-out and lost session. One change may be told twice. */
export function onAccountChange(listener: () => void): void {
  onPageEvent('lmr-account-left', () => listener());
  onPageEvent('lumora-login-success', () => listener());
  onPageEvent('lumora-auth-guest', () => listener());
}
