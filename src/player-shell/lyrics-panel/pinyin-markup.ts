import { escapeHtml } from '../../kernel/html';
import { isPinyinDot } from './lyric-text';
import { pinyinPairs } from './pinyin-align';

const ENDS_PHRASE = /[，。,．；;、：:！？!?]/;
/** Signs that never begin a line. */
const HANGS = /[，。,．；;、：:！？!?”’」』》）)…]/;

function pairMarkup(sign: string, syllable: string, kind: string): string {
  return `<span class="py-pair${kind}"><span class="py-top">${escapeHtml(syllable)}</span><span class="py-char">${escapeHtml(sign)}</span></span>`;
}

/** The markup of a line with a syllable over each of its characters. */
export function combineTextWithPinyin(text: string, tokens: unknown): string {
  return pinyinPairs(text, tokens)
    .map(([sign, syllable]) => pairMarkup(sign, syllable, isPinyinDot(sign) ? ' py-pair--gap' : ''))
    .join('');
}

/**
 * The same for the panel: each phrase is a block that the line breaks only when it has to, and
 * marks hang on the character before them.
 */
export function phrasedPinyin(text: string, tokens: unknown): string {
  const pairs = pinyinPairs(text, tokens);
  let markup = '';
  let phrase = '';
  let ended = false;
  const close = () => {
    if (phrase) markup += `<span class="py-phrase">${phrase}</span>`;
    phrase = '';
    ended = false;
  };
  pairs.forEach(([sign, syllable], i) => {
    const hangs = i > 0 && HANGS.test(sign);
    if (ended && !hangs) close();
    ended ||= ENDS_PHRASE.test(sign);
    const next = pairs[i + 1]?.[0] ?? '';
    const kinds =
      (isPinyinDot(sign) ? ' py-pair--gap' : '') +
      (hangs ? ' py-pair--mark' : '') +
      (HANGS.test(next) ? ' py-pair--marked' : '');
    phrase += pairMarkup(sign, syllable, kinds);
  });
  close();
  return markup;
}
