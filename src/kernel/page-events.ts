/** The events that rooms send one another through the document. */

/** The ids before and after; 0 for a guest. */
export interface AccountChange {
  from: number;
  to: number;
}

/** Event name → its `detail`. */
export interface PageEvents {
  /** Another account, by whatever road: told once, when `kernel/account.ts` already answers for the new one. */
  'lmr-account-changed': AccountChange;
  /** A sign-in or a switch of accounts is through. `isReturn`: 添加账号 was given up. */
  'lumora-login-success': object;
  /** The user has signed out on purpose. */
  'lumora-auth-guest': undefined;
  /** A sign-out is through on the server too. */
  'lumora-auth-changed': undefined;
  /** The server has said who the user is, and may have given them a new session. */
  'lmr-user-confirmed': undefined;
  /** The cloud has brought positions from another phone. */
  'lmr-positions-pulled': undefined;
  'lmr-login-modal-open': undefined;
  'lmr-login-modal-close': undefined;
  /** Sent by the shell: the tag key of its own player page was pressed. */
  'lmr-random-pick': undefined;
  /** What opens over the player can be had at once from now on. */
  'lmr-player-sheets': undefined;
  /** A new revision of the app lies on the phone. */
  'lmr-update-applied': undefined;
  'lmr-toast': string;
  /** For a page that shows the social screens without the app's search. */
  'lmr-open-search': { q: string };
  /** What was written there is on its way, or no longer: for all fields that show it. */
  'lmr-draft-sent': string;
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

/** Once for every sign-in, switch of accounts, sign-out and lost session. */
export function onAccountChange(
  listener: (change: AccountChange) => void,
  options?: AddEventListenerOptions,
): void {
  onPageEvent('lmr-account-changed', listener, options);
}
