/** What the log hears of the document's sheet. */
import { painted } from '../../kernel/painted';
import { flag, probe } from '../../kernel/probe';
import { readText } from '../../kernel/storage/storage';
import type { WorkTrack } from '../../kernel/work';
import { hasField } from '../lyrics-panel/lyric-text';
import type { Extras } from './blocks';
import { PAPER_WIDTH } from './paper';

/**
 * toFixed gives a string and Number turns it back, which also drops trailing zeros: 1/3 becomes
 * 0.333, and 0.5 stays 0.5.
 */
export const threePlaces = (value: number) => Number(value.toFixed(3));

/**
 * Styles are read only after the wait for painting, so the sheet may have been closed by then;
 * stackOn tells whether it still stands in the page.
 */
export async function reportOpen(sheet: HTMLElement, { id }: WorkTrack): Promise<void> {
  await painted();
  const sat = getComputedStyle(document.documentElement).getPropertyValue('--lmr-sat').trim();
  const barPad = getComputedStyle(sheet.firstElementChild!).paddingTop;
  probe('player-doc.open', {
    reason: 'ok',
    trackId: id,
    stackOn: flag(sheet.isConnected),
    sat,
    barPad,
    key: 'doc-open',
  });
}

export function reportFields(track: WorkTrack, extras: Extras): void {
  // The work's own value steps in only when the extras leave yinduiyi undefined; a null stays null
  // and counts as 0.
  const { yiwen, zhushi, jianjie, jianxi, shangxi, yinduiyi = track.yinduiyi } = extras;
  // Uses the same test as the chips of the sheet, so a field logged as there is one that gets a
  // chip.
  const has = (text?: string) => flag(hasField(text));
  probe('player-doc.fields', {
    reason: 'ok',
    hasYiwen: has(yiwen),
    hasZhushi: has(zhushi),
    hasJianjie: has(jianjie),
    hasJianxi: has(jianxi),
    hasShangxi: has(shangxi),
    hasZhuyin: has(track.zhuyintxt),
    yinduiyi: flag(Number(yinduiyi) === 1),
    key: 'doc-fields',
  });
}

export async function reportPages(
  papers: HTMLElement[],
  { font, zhuyin, yinduiyi }: { font: string; zhuyin: boolean; yinduiyi: unknown },
): Promise<void> {
  await painted();
  // Without pages, or when the first page has no parent any more, the width is 0 and so is the
  // scale.
  const hostW = papers[0]?.parentElement?.clientWidth ?? 0;
  // Counted over all pages together, not per page.
  const pairedN = papers.flatMap(paper => [...paper.querySelectorAll('.lmr-doc-block--yi')]).length;
  probe('player-doc.paginate', {
    reason: papers.length ? 'ok' : 'empty',
    pageN: papers.length,
    paperW: PAPER_WIDTH,
    hostW,
    scale: threePlaces(hostW / PAPER_WIDTH),
    yiPair: flag(pairedN),
    pairedN,
    yinduiyi: flag(Number(yinduiyi) === 1),
    font,
    zhuyin: flag(zhuyin),
    transMode: flag(readText('translationMode') === 'true'),
    key: 'doc-pg',
  });
}
