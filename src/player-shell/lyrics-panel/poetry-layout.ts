import { stripTags, workTitle } from './lyric-text';
import type { LyricAlign, LyricWork } from './lyric-types';

/** A poem whose clauses are mostly of four, five or seven characters. */
type PoetryForm = 'four' | 'five' | 'seven' | null;
type GenreBucket = 'modern' | 'chuci' | 'shijing' | 'ciqu' | 'shi' | '';

interface RowLayout {
  align: LyricAlign;
  lines: string[];
}

const FORMS = [
  ['four', 4],
  ['five', 5],
  ['seven', 7],
] as const;
const FORM_SHARE = 0.7;

const CLAUSE_MARKS = '，。．；;、：:！？!?';
const CLAUSE_MARK = new RegExp(`[${CLAUSE_MARKS}]`);
/** Closing quotes and brackets stay with the mark that they follow. */
const CLAUSE = new RegExp(`[^${CLAUSE_MARKS}]*[${CLAUSE_MARKS}]+[”’」』》）]*|[^${CLAUSE_MARKS}]+$`, 'g');

/** Clause lengths are those of the common characters alone. */
const hanCount = (text: string) => text.replace(/[^\u3400-\u9fff]+/g, '').length;

/** The clauses of a row, each with the mark that ends it. Never empty. */
function splitClauses(text: string): string[] {
  const clauses = (text.match(CLAUSE) ?? []).map(clause => clause.trim()).filter(Boolean);
  return clauses.length ? clauses : [text];
}

/** The form of clauses with so many characters each. */
export function formOf(lengths: readonly number[]): PoetryForm {
  if (!lengths.length) return null;
  const found = FORMS.find(
    ([, size]) => lengths.filter(length => length === size).length >= lengths.length * FORM_SHARE,
  );
  return found?.[0] ?? null;
}

/** The form of a whole work. The first text is its title. */
export function poetryForm(texts: readonly string[]): PoetryForm {
  const clauses = texts.slice(1).flatMap(text => stripTags(text).split(CLAUSE_MARK));
  return formOf(clauses.map(hanCount).filter(Boolean));
}

export function genreBucket(work: LyricWork): GenreBucket {
  const genre = `${work.genre_name ?? ''}\n${work.parent_name ?? ''}`;
  const title = workTitle(work);
  if (/新诗|现代诗|近现代/.test(genre)) return 'modern';
  if (genre.includes('楚辞') || title.startsWith('楚辞')) return 'chuci';
  if (genre.includes('诗经') || title.startsWith('诗经')) return 'shijing';
  if (/[词曲]/.test(genre)) return 'ciqu';
  if (/诗|歌行|乐府|杂言/.test(genre)) return 'shi';
  return '';
}

/** Two short clauses side by side share a line: 岑夫子，丹丘生， */
function shiPieces(clauses: string[]): string[] {
  const pieces: string[] = [];
  for (let i = 0; i < clauses.length; i++) {
    const next = clauses[i + 1];
    const pair = next !== undefined && hanCount(clauses[i]!) <= 3 && hanCount(next) <= 3;
    pieces.push(pair ? clauses[i]! + clauses[++i]! : clauses[i]!);
  }
  return pieces;
}

function shiLayout(clauses: string[]): RowLayout {
  const lengths = clauses.map(hanCount);
  const regular = lengths.some(n => n === 5 || n === 7) || lengths.every(n => n <= 3);
  return { align: regular ? 'center' : 'left', lines: shiPieces(clauses) };
}

function formLayout(text: string, clauses: string[], form: PoetryForm): RowLayout {
  const whole = [text];
  if (form === 'four') return { align: 'center', lines: whole };
  const size = form === 'five' ? 5 : form === 'seven' ? 7 : 0;
  const regular = size > 0 && clauses.slice(0, 2).every(clause => hanCount(clause) === size);
  if (!regular) return { align: 'left', lines: whole };
  return { align: 'center', lines: clauses.length > 1 ? clauses : whole };
}

/** Alignment and display lines of one row. A row with pinyin keeps to one line. */
export function layoutCue(
  bucket: GenreBucket,
  text: string,
  { meta, hasPinyin, form }: { meta: boolean; hasPinyin: boolean; form: PoetryForm },
): RowLayout {
  const left = bucket === 'ciqu' || bucket === 'modern';
  if (meta) return { align: left ? 'left' : 'center', lines: [text] };
  if (bucket && (hasPinyin || bucket === 'ciqu' || bucket === 'shijing')) {
    return { align: left ? 'left' : 'center', lines: [text] };
  }
  const clauses = splitClauses(text);
  if (!bucket) return formLayout(text, clauses, form);
  if (bucket === 'shi') return shiLayout(clauses);
  return { align: left ? 'left' : 'center', lines: clauses };
}
