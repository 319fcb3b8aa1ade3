/*
 * Scrolls a list page so that a given row sits in its middle, after waiting for the page to have a
 * height worth measuring, and sends a probe when the row is still out of view afterwards.
 */
import { pause } from '../../kernel/pause';
import { flag, probe } from '../../kernel/probe';

const MISSING_HEIGHT_PX = 8;
const RETRY_MS = 50;
const RETRIES = 12;

const middleOf = (element: Element) => {
  const { top, height } = element.getBoundingClientRect();
  return top + height / 2;
};

/** Whether any of the row shows in its page. */
export function isInView(row: Element): boolean {
  const page = row.parentElement!.getBoundingClientRect();
  const { top, bottom } = row.getBoundingClientRect();
  return bottom > page.top && top < page.bottom;
}

/** Brings a row into the middle of its page, as far as the list reaches. */
export async function centreRow(row: HTMLElement, isWanted: () => boolean): Promise<void> {
  const page = row.parentElement!;
  // Waits at most 12 × 50 ms = 600 ms, then goes on with whatever height there is.
  for (let retry = 0; page.clientHeight < MISSING_HEIGHT_PX && retry < RETRIES; retry++) {
    await pause(RETRY_MS);
    if (!isWanted()) return;
  }
  // Both middles are viewport positions: scrollTop 100, row at 500 and page at 300 give 300. The
  // browser clamps what is out of reach.
  const wantSt = Math.round(page.scrollTop + middleOf(row) - middleOf(page));
  page.scrollTop = wantSt;
  if (isInView(row)) return;
  const maxSt = page.scrollHeight - page.clientHeight;
  probe('playlist.window', {
    reason: 'ui-miss',
    curV: 0,
    curT: Math.round(row.getBoundingClientRect().top),
    midY: Math.round(middleOf(page)),
    wantSt,
    maxSt,
    edge: flag(wantSt < 0 || wantSt > maxSt),
    padH: 0,
    st: page.scrollTop,
    hostH: page.clientHeight,
    winN: page.childElementCount,
    key: `win-off-${row.dataset['id']}`,
  });
}
