/** What the player's sheets check of their own layout. */
import { flag } from '../../kernel/probe';
import type { SelfCheck } from '../../kernel/self-check';
import type { PageElements } from '../full/page-elements';

const MOST_IN_ROW = 4;
const SAME_ROW_PX = 8;
const LEAST_ICON_PX = 49;
const PIN_SLACK_PX = 12;

const boxOf = (element: Element) => element.getBoundingClientRect();
const centreOf = (element: Element) => Math.round(boxOf(element).left + boxOf(element).width / 2);
/**
 * Hidden elements have a box of width 0 and drop out, so counts and rows concern what takes up
 * room.
 */
const shown = (parent: Element, selector: string) =>
  [...parent.querySelectorAll(selector)].map(boxOf).filter(({ width }) => width > 0);

/** How many choices stand in each row. */
function rowsOf(choices: DOMRect[]): number[] {
  // Keyed by the top of the first choice in a row. Tops of 100, 103 and 180 give [2, 1]: 103 is
  // within 8 px of 100, while 180 starts a row.
  const rows = new Map<number, number>();
  for (const { top } of choices) {
    const row = [...rows.keys()].find(other => Math.abs(other - top) < SAME_ROW_PX) ?? top;
    rows.set(row, (rows.get(row) ?? 0) + 1);
  }
  return [...rows.values()];
}

/**
 * Each `find` gives false when there is nothing to tell, otherwise the measured facts with a
 * reason.
 */
export const STUDY_CHECKS: SelfCheck<{ els: PageElements; timed: boolean }>[] = [
  {
    probe: 'player.study.wrap',
    find({ els }) {
      const area = els.studySheet.querySelector('.full-share-sheet__options')!;
      const choices = shown(area, '.full-share-opt');
      // The 0 is for a sheet with no choice shown, where `Math.max` alone would give -Infinity.
      const maxRow = Math.max(0, ...rowsOf(choices));
      const ox = getComputedStyle(area).overflowX;
      const scrolled = flag(area.scrollWidth > area.clientWidth + 2);
      // Three signs of the same trouble: a fifth choice in a row, a strip that may scroll
      // sideways, or content more than 2 px wider than its area.
      const isBroken = maxRow > MOST_IN_ROW || ['auto', 'scroll'].includes(ox) || scrolled === 1;
      return isBroken && { reason: 'wrap', maxRow, ox, scrolled, vis: choices.length };
    },
  },
  {
    probe: 'player.study.height',
    find({ els }) {
      const choices = shown(els.studySheet, '.full-share-opt');
      const { height, bottom } = boxOf(els.studySheet);
      // Without choices this is -Infinity, but `isCut` then fails on the count. Up to four choices
      // are never reported as cut.
      const lastBottom = Math.round(Math.max(...choices.map(choice => choice.bottom)));
      const sizes = { sheetH: Math.round(height), lastBottom, sheetBottom: Math.round(bottom) };
      const isCut = choices.length > MOST_IN_ROW && lastBottom > bottom + 1;
      return isCut && { reason: 'height', ...sizes, rows: rowsOf(choices).length };
    },
  },
  {
    probe: 'player.study.clip',
    find({ els }) {
      const icons = shown(els.studySheet, '.full-share-opt__icon');
      const sheet = boxOf(els.studySheet);
      // The shorter side decides: 60 by 48 is too small, 49 by 49 will do.
      const iconBad = flag(icons.some(({ width, height }) => Math.min(width, height) < LEAST_ICON_PX));
      const clipped = flag(icons.some(({ left, right }) => left < sheet.left - 1 || right > sheet.right + 1));
      return iconBad + clipped > 0 && { reason: 'clip', clipped, iconBad };
    },
  },
  {
    probe: 'player.aloud.timed',
    key: 'timed',
    find({ els, timed }) {
      // The selector finds a button only if it is there and hidden, so a missing button counts as
      // not hidden.
      const isHidden = (act: string) => flag(els.studySheet.querySelector(`[data-act="${act}"][hidden]`));
      const [readHid, aloudHid] = [isHidden('read'), isHidden('aloud')];
      // The two buttons hide or show together, and may show only for a timed work. Both hidden
      // with `timed` true is no error.
      const isWrong = readHid !== aloudHid || (!aloudHid && !timed);
      return isWrong && { reason: 'show', timed: flag(timed), readHid, aloudHid };
    },
  },
  {
    probe: 'study.pin',
    key: 'study-pin',
    find({ els }) {
      const keys = [els.btnStudy, document.getElementById('full-btn-open-playlist')!];
      const isCovered = document.documentElement.classList.contains('lmr-native-player-ui');
      // Keys under the native player or without a width have no place worth comparing.
      if (isCovered || keys.some(key => !key.offsetWidth)) return false;
      const [studyX, queueX] = keys.map(centreOf) as [number, number];
      // Centres at 40 and 52 pass, 40 and 53 don't.
      return (
        Math.abs(studyX - queueX) > PIN_SLACK_PX && { reason: 'ui-miss', studyX, queueX, layout: 'short' }
      );
    },
  },
];

export const COMMENT_CHECKS: SelfCheck<HTMLElement>[] = [
  {
    probe: 'work-comment.open',
    key: 'cmt-open',
    find(page) {
      const fullH = page.offsetHeight;
      const boxH = page.parentElement!.clientHeight;
      // With a box of 800 the page must be at least 720 high: 719 is `ui-miss`. Unlike the study
      // checks this one returns facts for a good result too, with `ok`.
      const reason = fullH <= 0 ? 'layout-zero' : fullH < Math.floor(0.9 * boxH) ? 'ui-miss' : 'ok';
      return { reason, via: 'overlay', fullH, boxH, park: flag(page.classList.contains('lmr-vp-comments')) };
    },
  },
];

export const WHEEL_CHECKS: SelfCheck<{
  picker: HTMLElement;
  wanted: number;
  hour(): number;
  minute(): number;
}>[] = [
  {
    probe: 'sleep-timer.custom',
    key: 'open',
    find: ({ picker }) => !picker.offsetHeight && { reason: 'not-shown' },
  },
  {
    probe: 'sleep-timer.custom-default',
    key: 'open',
    // A picker without height is left to the check before this one, so the wheels are judged only
    // when they show.
    find({ picker, wanted, ...wheels }) {
      const [hour, minute] = [wheels.hour(), wheels.minute()];
      const isOff = picker.offsetHeight > 0 && (hour !== 0 || minute !== wanted);
      return isOff && { reason: 'not-default', hour, minute, wantHour: 0, wantMinute: wanted };
    },
  },
];
