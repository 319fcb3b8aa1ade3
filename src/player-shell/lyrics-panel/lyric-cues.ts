import { useYinDuiYiLyricLayout } from './lyric-mode';
import { authorOf, plainText, stripTags, workTitle } from './lyric-text';
import type { LyricCue, LyricCuePack, LyricWork, YinPack } from './lyric-types';
import { buildZhuyinPerLine, leadingLyricMetaCount, titlePinyinTokens } from './pinyin-align';
import { genreBucket, layoutCue, poetryForm } from './poetry-layout';
import { buildYinDuiYiSubtitles } from './sentence-split';
import { peekSplit, type SplitRow, servesLayout } from './split-store';
import { buildFallbackRows, normalizeCueRows, parseSrt, type TimedText } from './srt-parse';
import {
  alignTranslationsToCues,
  extractNumberedTranslations,
  translationsInPlace,
  translationTextAt,
} from './translation-align';

/** What a caller may hand in to be decorated: rows of its own count as well. */
type BarePack = Partial<Omit<LyricCuePack, 'cues'>> & { cues?: Partial<LyricCue>[] };

/** What the rows depend on beside the work itself. */
export interface CueSettings {
  /** Rows wanted; 0 for all. */
  maxCues?: number;
  /** Sentence by sentence, for works that are made for it. */
  yinLayout?: boolean;
  stored?: SplitRow | null;
}

interface Source {
  rows: readonly Partial<TimedText>[];
  timed?: boolean;
  yinPack?: YinPack;
}

/** Subtitles come first, then the stored split, then a new one by sentences or by lines. */
function findRows(work: LyricWork, { maxCues = 0, yinLayout = false, stored = null }: CueSettings): Source {
  const timed = parseSrt(work.srt, maxCues);
  if (timed.length) return { rows: timed, timed: true };
  if (servesLayout(stored, yinLayout)) {
    return { rows: maxCues > 0 ? stored.cues.slice(0, maxCues) : stored.cues };
  }
  if (!yinLayout) return { rows: buildFallbackRows(work, maxCues) };
  const yinPack = buildYinDuiYiSubtitles(work, maxCues);
  return { rows: yinPack.rows, yinPack };
}

function findTranslations(
  work: LyricWork,
  pack: BarePack,
  texts: readonly string[],
  metaCount: number,
  yinLayout: boolean,
) {
  if (Array.isArray(pack.yinPack?.translations)) return pack.yinPack.translations;
  // One row more than needed: a cap of a single row would leave no room beside the title.
  if (!pack.timed && yinLayout) return buildYinDuiYiSubtitles(work, texts.length + 1).translations;
  return (
    translationsInPlace(work.yuanwen, work.yiwen, texts, metaCount) ??
    alignTranslationsToCues(extractNumberedTranslations(work.yuanwen, work.yiwen), texts.length, metaCount)
  );
}

/** Writes role, pinyin, translation and layout into the rows of a pack. */
function decorate(work: LyricWork, pack: BarePack, yinLayout: boolean): LyricCuePack {
  const cues = Array.isArray(pack.cues) ? pack.cues : [];
  const texts = cues.map(cue => String(cue.text ?? ''));
  const metaCount = leadingLyricMetaCount(texts, work);
  const zhuyin = buildZhuyinPerLine(work.zhuyintxt, texts, work.yuanwen, metaCount);
  const translations = findTranslations(work, pack, texts, metaCount, yinLayout);
  const bucket = genreBucket(work);
  const form = bucket ? null : poetryForm(texts);

  cues.forEach((cue, i) => {
    const text = texts[i]!;
    const meta = i < metaCount;
    const tokens = meta
      ? titlePinyinTokens(work.biaotizhuyin, text, work.dynasty_pinyin, authorOf(work), workTitle(work))
      : (zhuyin[i] ?? []);
    const { align, lines } = layoutCue(bucket, text, { meta, hasPinyin: tokens.length > 0, form });
    cue.meta = meta;
    cue.py = tokens.join(' ');
    cue.yi = translationTextAt(translations, i);
    cue.align = align;
    cue.breakLines = lines;
  });
  return Object.assign(pack, {
    timed: pack.timed ?? false,
    full: pack.full ?? true,
    yinPack: pack.yinPack ?? null,
    cues: cues as LyricCue[],
    hasPinyin: cues.some(cue => cue.py),
    hasTrans: yinLayout || cues.some(cue => cue.yi),
  });
}

/** The rows of a work, from its texts and the settings alone. */
export function buildCuePack(work: LyricWork, settings: CueSettings = {}): LyricCuePack {
  const { maxCues = 0, yinLayout = false } = settings;
  const { rows, timed = false, yinPack = null } = findRows(work, settings);
  // Subtitles are stored markup; the other rows are plain text already.
  const cues = normalizeCueRows(rows, timed ? plainText : stripTags);
  const full = !maxCues || rows.length < maxCues;
  return decorate(work, { timed, full, cues, yinPack }, yinLayout);
}

const ROW_FIELDS = [
  ...(['id', 'title', 'full_title', 'artist', 'author_name', 'genre_name', 'parent_name'] as const),
  ...(['srt', 'yuanwen', 'yiwen', 'zhuyintxt', 'biaotizhuyin', 'dynasty_pinyin', 'yinduiyi'] as const),
];

/** Everything that the rows of a work are made from: while all of it stays, they do too. */
export function rowSources(work: LyricWork): unknown[] {
  return [...ROW_FIELDS.map(field => work[field]), useYinDuiYiLyricLayout(work), peekSplit(work)];
}

/** The rows of a work as the player shows it now. A positive `maxCues` asks for the first ones only. */
export function cuesFromTrack(track: LyricWork | null | undefined, maxCues = 0): LyricCuePack {
  const work = track ?? {};
  return buildCuePack(work, {
    maxCues: Math.max(maxCues, 0),
    yinLayout: useYinDuiYiLyricLayout(work),
    stored: peekSplit(work),
  });
}

/** Decorates rows that a caller built itself. Doing so twice changes nothing. */
export function decorateCues(track: LyricWork | null | undefined, pack?: BarePack | null): LyricCuePack {
  const work = track ?? {};
  return decorate(work, pack ?? {}, useYinDuiYiLyricLayout(work));
}
