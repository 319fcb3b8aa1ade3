/** Sets a text with pinyin as a printed reader does: one step for all its characters. */
import { countHan } from './lyric-text';
import type { LyricCue } from './lyric-types';
import { ENDS_PHRASE } from './pinyin-markup';
import { formOf } from './poetry-layout';

const MEASURE_PX = 100;
/** Longer phrases are prose, however alike they are. */
const LONGEST_VERSE = 7;
/** Two verses up to this length share a line. */
const LONGEST_PAIRED = 4;

/** The language has few syllables, and all are set in one face, so each is measured once. */
const widths = new Map<string, number>();
let pen: CanvasRenderingContext2D | null = null;

function takePen(body: HTMLElement): CanvasRenderingContext2D | null {
  const taken = document.createElement('canvas').getContext('2d');
  if (taken) taken.font = `${MEASURE_PX}px ${getComputedStyle(body).getPropertyValue('--lmr-sans')}`;
  return taken;
}

function widthOf(syllable: string, body: HTMLElement): number {
  const known = widths.get(syllable);
  if (known !== undefined) return known;
  pen ??= takePen(body);
  const width = pen?.measureText(syllable).width ?? 0;
  widths.set(syllable, width);
  return width;
}

/** How far apart the middles of the widest two neighbouring syllables are when they touch, in their own em. */
function widestPair(cues: readonly LyricCue[], body: HTMLElement): number {
  let widest = 0;
  for (const { py } of cues) {
    let before = 0;
    for (const syllable of py.split(' ')) {
      const width = widthOf(syllable, body);
      widest = Math.max(widest, before + width);
      before = width;
    }
  }
  return widest / 2 / MEASURE_PX;
}

const phraseLengths = ({ text }: LyricCue) => text.split(ENDS_PHRASE).map(countHan).filter(Boolean);

export function setGrid(body: HTMLElement, cues: readonly LyricCue[]): void {
  const verses = cues.filter(cue => !cue.meta);
  const rows = verses.map(phraseLengths);
  const lengths = rows.flat();
  const [length = 0] = lengths;
  const isEven = lengths.length > 1 && length <= LONGEST_VERSE && lengths.every(other => other === length);
  const form = isEven ? null : formOf(lengths);
  const isNearlyEven = (form === 'five' || form === 'seven') && verses.every(cue => cue.align === 'center');
  const isPaired = isEven && length <= LONGEST_PAIRED && rows.every(row => row.length % 2 === 0);

  body.style.setProperty('--py-pair', widestPair(cues, body).toFixed(3));
  body.style.setProperty('--verse-length', String(length));
  body.classList.toggle('is-verse', isEven || isNearlyEven);
  body.classList.toggle('is-paired', isPaired);
}
