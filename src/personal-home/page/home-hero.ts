/** The top of a personal home: who it is, and how long they have listened. */

import { avatarUrl } from '../../kernel/assets/media-address';
import { neededElement } from '../../kernel/element';
import { flag, probe } from '../../kernel/probe';
import { durationText } from '../../kernel/text/duration-text';
import { flagOf, textOf } from '../../kernel/text/ragged';
import { shorten } from '../../kernel/text/shorten';
import { wholeNumber } from '../../kernel/text/whole-number';
import { type Raw, readPage } from '../../moments/moments-api';

/** Only the id, until the server has told the rest. */
export interface TargetUser {
  id: number;
  name?: string;
  signature?: string;
  avatar?: string;
  /**
   * Undefined until the server has answered. toTargetUser fills in a default, so a loaded user
   * always has one, and other code tests this field to tell whether the user is known.
   */
  level?: string;
  isPromoter?: boolean;
  promoterTitle?: string;
  onlySystemMessages?: boolean;
  /**
   * Set when loading the user failed. toTargetUser leaves it out, so the next success takes the
   * failure line away.
   */
  hasFailed?: boolean;
}

const SIGNATURE_LENGTH = 32;

/**
 * Turns the loose answer into full fields. Blank names and titles become empty strings, which the
 * hero and the menu replace with their own defaults.
 */
export function toTargetUser(id: number, raw: Raw): TargetUser {
  return {
    id,
    name: textOf(raw['username']).trim(),
    signature: textOf(raw['signature']),
    avatar: textOf(raw['avatar']),
    level: textOf(raw['level']) || '会员',
    isPromoter: flagOf(raw['is_promoter']),
    promoterTitle: textOf(raw['promoter_title']).trim(),
    onlySystemMessages: raw['dm_allow'] === 'system',
  };
}

/**
 * From one hour on, the time is rounded to tenths of an hour, which are 360 seconds each. 5400 /
 * 360 = 15 gives 1.5; 3659 / 360 is about 10.2, rounds to 10 and gives 1 without a decimal.
 */
export function formatTotalHourDecimal(seconds: number): string {
  return seconds < 3600 ? durationText(seconds) : `${Math.round(seconds / 360) / 10}小时`;
}

/**
 * An empty text hides the pill. The result tells whether it shows, which paintHero counts.
 */
function paintPill(id: string, text: string): boolean {
  Object.assign(neededElement(id), { textContent: text, hidden: !text });
  return text !== '';
}

export function paintHero({
  name,
  signature,
  avatar,
  level,
  isPromoter,
  promoterTitle,
  hasFailed,
}: TargetUser): void {
  const isKnown = level !== undefined;
  const picture = neededElement<HTMLImageElement>('heroAvatar');
  // Hidden by visibility, the picture keeps its room, so the hero does not jump when the user
  // arrives.
  picture.style.visibility = isKnown ? '' : 'hidden';
  picture.src = avatarUrl(avatar);
  neededElement('heroName').textContent = name ?? '';
  // The welcome text stands in for an empty signature only once the user is known; before that it
  // would pass for the user's own state.
  neededElement('heroSignature').textContent = isKnown
    ? shorten(signature || '欢迎来到我的个人主页', SIGNATURE_LENGTH)
    : '';
  neededElement('heroFailed').hidden = !hasFailed;
  // Counts the pills that show, from 0 to 2. An ordinary user gets none for the level, and a
  // promoter without a title of their own gets the default one.
  const titleN = [
    paintPill('heroUserGroup', level === '普通用户' ? '' : (level ?? '')),
    paintPill('heroPromoterTitle', isPromoter ? promoterTitle || '推荐官' : ''),
  ].filter(Boolean).length;
  // The hero is also painted while it is still blank, and that would be reported as a user without
  // titles.
  if (!isKnown) return;
  const rowDir = getComputedStyle(neededElement('userGroupDisplay')).flexDirection;
  // The direction matters only with two pills: both showing in anything but a row is reported as
  // col.
  const reason = !titleN ? 'empty' : titleN > 1 && rowDir !== 'row' ? 'col' : 'ok';
  probe('personal-home.titles', { reason, titleN, rowDir, key: 'ph-titles' });
}

export function loadTotals(uid: number, current: () => boolean): void {
  // With one argument both figures get the same text, as for loading and failure. Each call asks
  // again whether the user is still the one shown.
  const show = (listened: string, online = listened) => {
    if (!current()) return;
    // Only the last child is written, so whatever stands before it in the line stays.
    neededElement('listenTotalText').lastElementChild!.textContent = listened;
    neededElement('onlineTotalText').lastElementChild!.textContent = online;
  };
  show('加载中...');
  void readPage('user-stats.php', { user_id: uid, range: 'all', skip_rank: 1 }, 2, 'phome').show(
    answer => {
      const listenSec = wholeNumber(answer['listening_seconds']);
      show(formatTotalHourDecimal(listenSec), formatTotalHourDecimal(wholeNumber(answer['online_seconds'])));
      probe('personal-home.stats', {
        reason: 'ok',
        uid,
        listenSec,
        api: 'user-stats-daily',
        key: `ph-stats-${uid}`,
      });
    },
    () => show('--'),
  );
}

/**
 * Each selector matches only while the elements stand in the expected order, with + asking for
 * direct neighbours. All results are reported, and the first that fails names the reason: if only
 * the dots are out of place, that is log-dots.
 */
export function reportHeroLayout(uid: number): void {
  const checks = [
    ['backInHero', 'back-out', '.hero #personalHomeBackBtn'],
    ['groupAfterName', 'group-order', '#heroName + #userGroupDisplay'],
    ['actionsAfterFollow', 'actions-order', '#followCountsRow + #messageButtonContainer'],
    ['logLeftOfDots', 'log-dots', '.hero-top-right > #adminActions + #userGroupMenuContainer'],
  ].map(([field, fault, selector]) => ({ field, fault, holds: flag(document.querySelector(selector!)) }));
  const reason = checks.find(({ holds }) => !holds)?.fault ?? 'ok';
  const facts = Object.fromEntries(checks.map(({ field, holds }) => [field, holds]));
  probe('personal-home.hero-layout', { reason, uid, ...facts, key: `ph-hero-${uid}` });
}
