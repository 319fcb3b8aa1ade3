/**
 * How long the user has listened and been here, and their place among all users. What the phone keeps
 * shows at once; the place takes the server longer, so it is asked for apart.
 */

import { accountId } from '../../kernel/account';
import { onAccountChange } from '../../kernel/page-events';
import { probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { within } from '../../kernel/request/within';
import { readText, writeText } from '../../kernel/storage/storage';
import { durationText } from '../../kernel/text/duration-text';
import { wholeNumber } from '../../kernel/text/whole-number';
import { write } from '../../native/account/form-parts';
import { apiGet } from '../profile-data';
import { KINDS, type Kind, labelOf, RANGES, type Range } from './ranges';
import {
  forgetStats,
  hasDurations,
  keepStats,
  loadStats,
  nearestRow,
  ownRow,
  type StatsRow,
} from './stats-store';

/**
 * One shape serves both questions: the durations come with skip_rank=1, the places with
 * rank_only=1, so each field may be missing from either answer.
 */
interface Answer extends StatsRow {
  ok?: boolean;
  online_rank?: number;
  stat_from?: string;
}

const VISITED = 'lmr_profile_visited';
const DURATIONS_MS = 8000;
const RANK_MS = 20_000;
const REFRESH_MS = 120_000;
/**
 * 30 checks, 500 ms apart, give the page about 15 seconds to learn its user before the card stops
 * looking.
 */
const USER_CHECK_MS = 500;
const USER_CHECKS = 30;

/**
 * Both requests of a showing share one turn, so a newer showing or a cleared card outdates the two
 * together.
 */
const latest = createLatest();
/** Whose numbers the card shows. */
let shownUser = 0;
let range: Range = 'all';
/** The range that the badges speak of. */
let rankedRange: Range | '' = '';
/**
 * Matters to the badges on narrow screens, where the place of this kind alone is shown.
 */
let kind: Kind = 'listening';
/**
 * Not 0 while a check for the user is pending; showRange reads that to avoid starting a second
 * wait.
 */
let userTimer = 0;

export const currentRange = (): Range => range;

function paintDurations({ online_seconds, listening_seconds }: StatsRow): void {
  write('onlineDurationText', durationText(online_seconds));
  write('listeningDurationText', durationText(listening_seconds));
}

function paintNoDurations(): void {
  write('onlineDurationText', '--');
  write('listeningDurationText', '--');
}

/**
 * The label comes from the current range, so call it after range is set. With '7d', 'listening'
 * and rank 12 it writes 7日收听第12名; a rank of 0 or less gives 第--名.
 */
function paintRank(of: Kind, rank: unknown): void {
  write(`${of}RankTitle`, `${labelOf(range, of)}第${wholeNumber(rank) > 0 ? wholeNumber(rank) : '--'}名`);
}

/**
 * Noting the range here is what lets a later refresh of the same range leave the badges alone.
 */
function paintNoRanks(): void {
  rankedRange = range;
  for (const of of KINDS) paintRank(of, 0);
}

/**
 * Requests in flight are dropped before the card is wiped, so that no answer for the former user
 * is painted over the dashes.
 */
function clearCard(): void {
  latest.drop();
  shownUser = accountId();
  paintNoDurations();
  paintNoRanks();
}

/** The server may name another user without any sign-in on this page. */
function followUser(): void {
  if (shownUser !== accountId()) clearCard();
}

/** Both places stand side by side where there is room. */
function showBadges(): void {
  const isWide = matchMedia('(min-width: 769px)').matches;
  for (const one of KINDS) {
    // At 768px with kind 'online', the listening badge is hidden; from 769px neither is.
    document.getElementById(`${one}RankBadge`)!.hidden = !isWide && one !== kind;
  }
}

function paintRange(): void {
  for (const button of document.querySelectorAll<HTMLElement>('.range-btn')) {
    button.classList.toggle('active', button.dataset['range'] === range);
  }
  for (const of of KINDS) write(`${of}DurationLabel`, labelOf(range, of));
  showBadges();
}

/**
 * The address takes range at the moment of the call. The callers note their key just before, with
 * no await between, so question and key agree. A timeout or an answer without ok throws, and each
 * caller deals with that itself.
 */
async function ask(question: string, ms: number, complaint: string): Promise<Answer> {
  const answer = await within(ms, apiGet<Answer>(`api/user-stats.php?range=${range}&${question}`), complaint);
  if (answer?.ok !== true) throw new Error('bad_response');
  return answer;
}

async function askDurations(isCurrent: () => boolean): Promise<void> {
  // Held here because range may change while the answer is on its way.
  const key = range;
  try {
    const answer = await ask('skip_rank=1', DURATIONS_MS, 'seconds_timeout');
    if (!isCurrent()) return;
    const { stat_from: from = '', rank = 0, online_rank: onlineRank = 0 } = answer;
    const online_seconds = wholeNumber(answer.online_seconds);
    const listening_seconds = wholeNumber(answer.listening_seconds);
    paintDurations({ online_seconds, listening_seconds });
    // keepStats merges fields, so this leaves a stored rank in place whichever of the two answers
    // comes first.
    keepStats(key, { online_seconds, listening_seconds });
    const told = { listen: listening_seconds, online: online_seconds, rank, onlineRank, from };
    probe('profile.stats.daily', { reason: from || 'ok', key, ...told });
  } catch (error) {
    // Numbers borrowed from another range must not stay under this one's label.
    if (!isCurrent() || hasDurations(ownRow(key))) return;
    paintNoDurations();
    probe('profile.stats.seconds-fail', { reason: (error as Error).message || 'fail', key });
  }
}

async function askRank(isCurrent: () => boolean): Promise<void> {
  const key = range;
  // Timeout, network failure and a bad answer all become null, so the unawaited call in showRange
  // doesn't reject over them.
  const answer = await ask('rank_only=1', RANK_MS, 'rank_timeout').catch(() => null);
  if (!isCurrent()) return;
  if (!answer) {
    // The kept place of this very range returns, or '--' if there is none. The online place isn't
    // kept on the phone, so its badge stays as it is.
    paintRank('listening', ownRow(key)?.rank);
    return;
  }
  paintRank('listening', answer.rank);
  paintRank('online', answer.online_rank);
  keepStats(key, { rank: wholeNumber(answer.rank), total_users: wholeNumber(answer.total_users) });
}

/** The page may learn who its user is after the card was first looked at. */
function waitForUser(checksLeft = USER_CHECKS): void {
  // At most one check is pending at a time. Once a user is known, the range chosen last is shown,
  // even if it was tapped during the wait.
  clearTimeout(userTimer);
  userTimer = window.setTimeout(() => {
    userTimer = 0;
    if (accountId()) void showRange(range);
    else if (checksLeft > 1) waitForUser(checksLeft - 1);
  }, USER_CHECK_MS);
}

/** Settles with the durations; the place may come later. */
async function showRange(wanted: Range): Promise<void> {
  // The value may come straight from a button's data attribute; a missing or unknown one falls
  // back to 'all'.
  range = wanted in RANGES ? wanted : 'all';
  // Has to come before anything is painted, or one user's numbers could stand beside another's.
  followUser();
  if (!accountId()) {
    // The range is already remembered, so a tap during the wait changes what will be shown without
    // restarting the countdown.
    if (!userTimer) waitForUser();
    return;
  }
  const row = nearestRow(range);
  paintRange();
  if (row) paintDurations(row);
  // A refresh of the same range skips this, so the places don't flicker to '--' every two minutes.
  if (rankedRange !== range) paintNoRanks();
  if (row?.rank !== undefined) paintRank('listening', row.rank);
  const isLatest = latest.begin();
  // The user is compared as well, since the account can change without a newer showing having
  // begun.
  const isCurrent = () => isLatest() && shownUser === accountId();
  void askRank(isCurrent);
  await askDurations(isCurrent);
}

/** The first visit shows all time, later ones today. */
export function openListeningCard(): Promise<void> {
  // Read before the mark is written, or no visit would count as the first. The mark is kept in
  // session storage.
  const isFirst = readText(VISITED, '', 'session') !== '1';
  writeText(VISITED, '1', 'session');
  return showRange(isFirst ? 'all' : 'today');
}

/**
 * Asks the server nothing and takes no new turn, so requests in flight still count.
 */
export function paintKeptDurations(): void {
  followUser();
  const row = nearestRow(range);
  if (row) paintDurations(row);
}

export async function refreshListeningCard(): Promise<void> {
  if (accountId()) await showRange(range);
}

/**
 * kind is set first because showRange repaints the badges from it.
 */
function showKind(of: Kind): void {
  kind = of;
  void showRange(range);
}

/**
 * Meant to run once: the listeners and the timer are never removed. Kept rows are loaded first,
 * for the card paints from them.
 */
export function bindListeningCard(): void {
  loadStats();
  for (const button of document.querySelectorAll<HTMLElement>('.range-btn')) {
    button.addEventListener('click', () => void showRange(button.dataset['range'] as Range));
  }
  for (const of of KINDS) {
    document.getElementById(`${of}DurationBox`)!.addEventListener('click', () => showKind(of));
  }
  addEventListener('resize', showBadges);
  // No request is made while the page or the profile panel is hidden, or while the panel doesn't
  // exist.
  setInterval(() => {
    const isSeen = !document.hidden && document.getElementById('panel-profile')?.hidden === false;
    if (isSeen) void refreshListeningCard();
  }, REFRESH_MS);
  // After a sign-out the refresh does nothing, and the card stays at its dashes.
  onAccountChange(() => {
    forgetStats();
    clearCard();
    void refreshListeningCard();
  });
}
