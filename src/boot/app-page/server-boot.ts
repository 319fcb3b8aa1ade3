import type { UserRecord } from '../../kernel/user';

/** Whom the server made the page for. The packaged page is a guest's. */
export interface ServerBoot {
  isLoggedIn: boolean;
  userId: number;
  username?: string;
  nickname?: string;
  level?: string;
  // Only on pages that the server makes:
  user?: Partial<UserRecord> & { user_id?: number | string; user_level?: string };
  user_level?: string;
  is_promoter?: boolean;
  promoter_title?: string;
  apiBase?: string;
}

declare global {
  interface Window {
    LMR_SERVER_BOOT?: ServerBoot;
  }
}

export function publishServerBoot(): void {
  window.LMR_SERVER_BOOT ??= { isLoggedIn: false, userId: 0, username: '', nickname: '', level: '' };
  // What only members have stands in the bars from the first paint, and moves nothing when the scripts come.
  if (window.LMR_SERVER_BOOT.isLoggedIn) document.documentElement.classList.add('lmr-logged-in');
}
