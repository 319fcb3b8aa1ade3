import { wholeNumber } from './text/whole-number';

/** The signed-in user as the whole app reads it; a guest's record has `logged_in` alone. */
export interface UserRecord {
  logged_in: boolean;
  id?: number | string;
  username?: string;
  nickname?: string;
  level?: string;
  avatar_url?: string;
  avatar?: string;
  is_promoter?: boolean;
  promoter_title?: string;
  can_view_site_stats?: boolean;
  /** What older answers call `id` and `level`. */
  user_id?: number | string;
  user_level?: string;
}

/** What the page knows of its user. `unknown`: the server did not answer, so neither guest nor signed in. */
export interface UserBootstrap {
  success: boolean;
  unknown?: boolean;
  user: UserRecord;
  sync_api_base?: string;
}

declare global {
  interface Window {
    LMR_BOOTSTRAP?: UserBootstrap;
  }
}

/** Ids arrive as numbers or decimal text; 0 stands for nobody. */
export function userIdOf(value: unknown): number {
  return Math.max(wholeNumber(value), 0);
}
