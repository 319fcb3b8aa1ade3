/** A spoken unit of a work: one timed cue of its subtitles. */
export interface Sentence {
  text: string;
  /** What the voice reads: syllables with tone numbers, or the characters where a line has no clean pinyin. */
  spoken: string;
}

export interface SpokenWork {
  title: string;
  titlePinyin: string;
  author: string;
  authorPinyin: string;
  lines: string[];
  pinyin: string[];
}

const HAN = /\p{Script=Han}/u;
const SENTENCE = /[^。！？\n]+[。！？]*[”’」』）]*/g;
const TONES = ['āáǎà', 'ēéěè', 'īíǐì', 'ōóǒò', 'ūúǔù', 'ǖǘǚǜ'];
const PLAIN = 'aeiouv';
const PAUSES: Record<string, string> = {
  '，': ',',
  '、': ',',
  '；': ';',
  '：': ',',
  '。': '.',
  '！': '!',
  '？': '?',
};

/** "yuè" → "yue4", the form that the voice reads. */
export function numbered(syllable: string): string {
  let tone = 5;
  const letters = [...syllable].map(letter => {
    const row = TONES.findIndex(marks => marks.includes(letter));
    if (row < 0) return letter === 'ü' ? 'v' : letter;
    tone = TONES[row]!.indexOf(letter) + 1;
    return PLAIN[row];
  });
  return letters.join('') + tone;
}

export function splitSentences(line: string): string[] {
  return (line.match(SENTENCE) ?? []).map(part => part.trim()).filter(Boolean);
}

/** The heading first, then the text sentence by sentence. */
export function sentencesOf(work: SpokenWork): Sentence[] {
  const heading = `${work.title}，${work.author}`;
  const headingPinyin = `${work.titlePinyin} ${work.authorPinyin}`.split(/\s+/);
  const body = work.lines.flatMap((line, index) => {
    const syllables = (work.pinyin[index] ?? '').split(/\s+/).filter(Boolean);
    const even = countHan(line) === syllables.length;
    let used = 0;
    return splitSentences(line).map(text => {
      const own = syllables.slice(used, (used += countHan(text)));
      return { text, spoken: even ? readAloud(text, own) : text };
    });
  });
  return [{ text: heading, spoken: readAloud(heading, headingPinyin) }, ...body];
}

function countHan(text: string): number {
  return [...text].filter(char => HAN.test(char)).length;
}

function readAloud(text: string, syllables: string[]): string {
  let next = 0;
  const parts = [...text].map(char =>
    HAN.test(char) ? ' ' + numbered(syllables[next++] ?? char) : (PAUSES[char] ?? ''),
  );
  return parts.join('').trim();
}
