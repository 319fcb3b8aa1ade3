/** The screen draws its keys, but what they show is kept here: also while it is closed. */

import type { ScreenActions } from '../../kernel/native-bridge';
import { isScreenOpen } from '../../kernel/player-phase';
import { probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/text/whole-number';
import { offers, tell } from './screen-reads';
import { env } from './screen-state';

/**
 * These are held at 0 or above; `commentCount` is handled apart and has no such floor.
 */
const COUNTS = ['followCount', 'likeN', 'favN'];

/**
 * Undefined means "leave what is held": for null, for a missing value and for a key the record
 * doesn't know. `liked` is let through even when the record has no such key yet. A `likeN` that
 * comes out as -2 is kept as 0.
 */
function readValue(key: string, given: unknown): number | boolean | undefined {
  if (given === null || given === undefined) return undefined;
  if (key === 'commentCount') return wholeNumber(given);
  if (COUNTS.includes(key)) return Math.max(0, wholeNumber(given));
  return key === 'liked' || key in env.nativeActionChrome ? Boolean(given) : undefined;
}

export function setNativeActionChrome(partial: ScreenActions = {}): void {
  const news = Object.entries(partial)
    .map(([key, given]) => [key as keyof ScreenActions, readValue(key, given)] as const)
    .filter(([key, value]) => value !== undefined && value !== env.nativeActionChrome[key]);
  // The record is updated before the push, because the push sends the whole record and not just
  // the news. With the screen closed the push returns early and the values stay here for a later
  // one.
  Object.assign(env.nativeActionChrome, Object.fromEntries(news));
  if (news.length) void pushNativeActionChrome();
}

export async function pushNativeActionChrome(): Promise<void> {
  if (!isScreenOpen() || !offers('setActionChrome')) return;
  const isTaken = await tell('setActionChrome', env.nativeActionChrome);
  // The checks below settle only after the screen has taken the values; a refusal leaves them open
  // and is noted.
  if (!isTaken) return probe('random.count', { reason: 'chrome', key: 'count' });
  env.checks?.settleNativeCommentBadgeAccept();
  env.checks?.settleFollowChromeAccept();
}

export const sleepTimerApi = () => window.LmrSleepTimer?.active;

export function pushNativeSleep(): void {
  if (!isScreenOpen()) return;
  const timer = sleepTimerApi();
  const active = timer?.isActive() ?? false;
  // An inactive or absent timer sends an empty label along with `active: false`.
  const label = active ? window.LmrSleepTimer!.formatRemain(timer!.remainingSec()) : '';
  void tell('setSleep', { label, active });
}
