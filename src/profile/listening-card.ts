/**
 * How long the user has listened and been here, and their place among all users. What the phone keeps
 * shows at once; the place takes the server longer, so it is asked for apart.
 */

import { createLatest } from '../kernel/latest';
import { onPageEvent } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { readJson, readText, removeStored, writeJson, writeText } from '../kernel/storage';
import { within } from '../kernel/within';
import { write } from './form-parts';
import { apiGet, currentUserId } from './profile-data';

/** Range → how labels begin. */
const RANGES = { today: '今日', '7d': '7日', '30d': '30日', all: '累计' } as const;
type Range = keyof typeof RANGES;

/**
 * What is kept for one range. Durations and place come from separate requests, so either part may
 * be missing.
 */
interface Row {
  online_seconds?: number;
  listening_seconds?: number;
  /** 0: none yet. */
  rank?: number;
  total_users?: number;
}

/**
 * In an answer, rank is the listening place and online_rank the online one.
 */
interface Answer extends Row {
  ok?: boolean;
  online_rank?: number;
  stat_from?: string;
}

const STORED = 'lmr_user_stats_v1';
const VISITED = 'lmr_profile_visited';
const DURATIONS_MS = 8000;
const RANK_MS = 20_000;
const REFRESH_MS = 120_000;
const USER_CHECK_MS = 500;
const USER_CHECKS = 30;

/**
 * Each showRange begins anew here, and answers that belong to an earlier call are then dropped.
 */
const latest = createLatest();
let rows: Partial<Record<Range, Row>> = {};
let range: Range = 'all';
/** The range whose place was written last. */
let rankedRange: Range | '' = '';
let kind: 'listening' | 'online' = 'listening';
let userTimer = 0;

/**
 * An empty object counts as nothing kept, so reading goes on to the fallback.
 */
const isRows = (value: unknown) =>
  typeof value === 'object' && value !== null && Object.keys(value).length > 0;
/**
 * Cuts off fractions and turns what isn't a number into 0: "12.9" gives 12, undefined gives 0.
 */
const whole = (value: unknown) => Math.trunc(Number(value)) || 0;
/**
 * Zero seconds is a known duration; only a missing field counts as unknown.
 */
const hasDurations = (row?: Row) => row?.online_seconds !== undefined || row?.listening_seconds !== undefined;

/**
 * Shows at most two units. 3725 gives 1 hour, 2 minutes and 5 seconds, written "1小时2分" without the
 * seconds; 125 gives "2分5秒", 7200 gives "2小时", and a missing value "0秒".
 */
export function durationText(seconds: unknown): string {
  const total = whole(seconds);
  const hours = Math.floor(total / 3600);
  const minutes = Math.floor((total % 3600) / 60);
  const rest = total % 60;
  if (hours) return `${hours}小时${minutes ? `${minutes}分` : ''}`;
  if (minutes) return `${minutes}分${rest ? `${rest}秒` : ''}`;
  return `${rest}秒`;
}

/** The range's own numbers, else those of the nearest range that has some. */
function knownRow(): Row | undefined {
  // For "today" the order tried is today, all, 30d, 7d. The range's own row always comes first, so
  // its second appearance in the list changes nothing.
  const nearest: Range[] = range === 'all' ? ['30d', '7d', 'today'] : ['all', '30d', '7d', 'today'];
  return [range, ...nearest].map(key => rows[key]).find(hasDurations);
}

/**
 * Merges instead of replacing, because durations and place arrive in either order and neither may
 * wipe out the other. Both storage areas get the whole set, since bindListeningCard falls back
 * from one to the other.
 */
function keep(of: Range, fields: Row): void {
  rows[of] = { ...rows[of], ...fields };
  writeJson(STORED, rows);
  writeJson(STORED, rows, 'session');
}

function paintDurations({ online_seconds, listening_seconds }: Row): void {
  write('onlineDurationText', durationText(online_seconds));
  write('listeningDurationText', durationText(listening_seconds));
}

function paintNoDurations(): void {
  write('onlineDurationText', '--');
  write('listeningDurationText', '--');
}

function paintRank(of: 'listening' | 'online', rank: unknown): void {
  const place = whole(rank) > 0 ? whole(rank) : '--';
  // The label takes the range chosen now, so askRank has to make sure that its answer is still
  // current before it paints.
  write(`${of}RankTitle`, `${RANGES[range]}${of === 'online' ? '在线' : '收听'}第${place}名`);
}

/** Both places stand side by side where there is room. */
function showBadges(): void {
  const isWide = matchMedia('(min-width: 769px)').matches;
  for (const one of ['listening', 'online'] as const) {
    // On a narrow screen only the badge of the chosen kind is left showing.
    document.getElementById(`${one}RankBadge`)!.hidden = !isWide && one !== kind;
  }
}

function paintRange(): void {
  for (const button of document.querySelectorAll<HTMLElement>('.range-btn')) {
    button.classList.toggle('active', button.dataset['range'] === range);
  }
  write('onlineDurationLabel', `${RANGES[range]}在线`);
  write('listeningDurationLabel', `${RANGES[range]}收听`);
  showBadges();
}

/**
 * The address is built before any wait, so it holds the same range that the caller has just noted
 * as its key. Anything but ok === true is thrown, and a late answer ends in the caller's error
 * path too.
 */
async function ask(question: string, ms: number, complaint: string): Promise<Answer> {
  const answer = await within(ms, apiGet<Answer>(`api/user-stats.php?range=${range}&${question}`), complaint);
  if (answer?.ok !== true) throw new Error('bad_response');
  return answer;
}

async function askDurations(isCurrent: () => boolean, shown: boolean): Promise<void> {
  // Noted now because the user may choose another range during the wait, and the numbers must be
  // kept under the one asked for.
  const key = range;
  try {
    const answer = await ask('skip_rank=1', DURATIONS_MS, 'seconds_timeout');
    if (!isCurrent()) return;
    const { stat_from: from = '', rank = 0, online_rank: onlineRank = 0 } = answer;
    const online_seconds = whole(answer.online_seconds);
    const listening_seconds = whole(answer.listening_seconds);
    paintDurations({ online_seconds, listening_seconds });
    keep(key, { online_seconds, listening_seconds });
    const told = { listen: listening_seconds, online: online_seconds, rank, onlineRank, from };
    probe('profile.stats.daily', { reason: from || 'ok', key, ...told });
  } catch (error) {
    // Numbers already on show outlive a failed request. The dashes appear only where there was
    // nothing to show.
    if (!isCurrent() || shown) return;
    paintNoDurations();
    probe('profile.stats.seconds-fail', { reason: (error as Error).message || 'fail', key });
  }
}

async function askRank(isCurrent: () => boolean): Promise<void> {
  const key = range;
  // A failed request for the place leaves the badges as they are.
  const answer = await ask('rank_only=1', RANK_MS, 'rank_timeout').catch(() => null);
  if (!answer || !isCurrent()) return;
  rankedRange = key;
  paintRank('listening', answer.rank);
  paintRank('online', answer.online_rank);
  keep(key, { rank: whole(answer.rank), total_users: whole(answer.total_users) });
}

/** The page may learn who its user is after the card was first looked at. */
function waitForUser(checksLeft = USER_CHECKS): void {
  // Leaves at most one timer running.
  clearTimeout(userTimer);
  userTimer = window.setTimeout(() => {
    // Cleared before the check, so that a later showRange without a user can start a new wait.
    userTimer = 0;
    if (currentUserId()) void showRange(range);
    else if (checksLeft > 1) waitForUser(checksLeft - 1);
  }, USER_CHECK_MS);
}

/** Settles with the durations; the place may come later. */
async function showRange(wanted: Range): Promise<void> {
  range = wanted;
  const row = knownRow();
  if (!currentUserId()) {
    if (row) paintDurations(row);
    // A wait already running isn't started over. It reads the range when it fires, so the last one
    // chosen is shown.
    if (!userTimer) waitForUser();
    return;
  }
  paintRange();
  if (row) paintDurations(row);
  if (row?.rank !== undefined) paintRank('listening', row.rank);
  else if (!row && rankedRange !== range) {
    paintRank('listening', 0);
    paintRank('online', 0);
  }
  // One token serves both requests, so a newer call makes the two stale together.
  const isCurrent = latest.begin();
  // Not awaited: the place may take up to 20 seconds, and callers wait only for the durations.
  void askRank(isCurrent);
  await askDurations(isCurrent, row !== undefined);
}

/** The first visit shows all time, later ones today. */
export function openListeningCard(): Promise<void> {
  // The mark lives in session storage, so "first" means first in this session.
  const isFirst = readText(VISITED, '', 'session') !== '1';
  writeText(VISITED, '1', 'session');
  return showRange(isFirst ? 'all' : 'today');
}

export function paintKeptDurations(): void {
  const row = knownRow();
  if (row) paintDurations(row);
}

export async function refreshListeningCard(): Promise<void> {
  if (currentUserId()) await showRange(range);
}

function showKind(of: typeof kind): void {
  kind = of;
  void showRange(range);
}

export function bindListeningCard(): void {
  // The lasting copy wins over the session's, and with neither usable the card starts with no
  // rows.
  rows = readJson(STORED, readJson(STORED, {}, isRows, 'session'), isRows);
  for (const button of document.querySelectorAll<HTMLElement>('.range-btn')) {
    button.addEventListener('click', () => void showRange(button.dataset['range'] as Range));
  }
  for (const of of ['online', 'listening'] as const) {
    document.getElementById(`${of}DurationBox`)!.addEventListener('click', () => showKind(of));
  }
  // Crossing the 769px width changes whether one badge shows or both.
  addEventListener('resize', showBadges);
  setInterval(() => {
    // Nothing is asked while the app is in the background or another tab is open.
    const isSeen = !document.hidden && !document.getElementById('panel-profile')!.hidden;
    if (isSeen) void refreshListeningCard();
  }, REFRESH_MS);
  onPageEvent('lumora-login-success', () => {
    // Another user may have signed in: the kept numbers could be somebody else's.
    rows = {};
    // Both copies must go, or the next start would read the old numbers back from the one left.
    for (const area of ['local', 'session'] as const) removeStored(STORED, area);
    paintNoDurations();
    // Makes showRange blank the former place even when the range stays the same.
    rankedRange = '';
    void showRange(range);
  });
}
