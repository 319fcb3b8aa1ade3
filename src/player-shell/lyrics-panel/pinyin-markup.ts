import { html, type Markup } from '../../kernel/html';
import { HANGS } from '../../kernel/text/marks-kept';
import { isPinyinDot } from './lyric-text';
import { pinyinPairs } from './pinyin-align';

export const ENDS_PHRASE = /[\n，。,．；;、：:！？!?]/;
/** Signs that never end a line. */
const LEADS = /[“‘「『《（(]/;

function pairMarkup(sign: string, syllable: string, kind: string): Markup {
  return html`<span class="py-pair${kind}"><span class="py-top">${syllable}</span><span class="py-char">${sign}</span></span>`;
}

/** The markup of a line with a syllable over each of its characters. */
export function combineTextWithPinyin(text: string, tokens: unknown): string {
  const pairs = pinyinPairs(text, tokens).map(([sign, syllable]) =>
    pairMarkup(sign, syllable, isPinyinDot(sign) ? ' py-pair--gap' : ''),
  );
  return html`${pairs}`.text;
}

/**
 * The same for the panel: each phrase is a block that the line breaks only when it has to, and
 * marks hang on the character before them.
 */
export function phrasedPinyin(text: string, tokens: unknown): Markup {
  const phrases: Markup[] = [];
  let phrase: Markup[] = [];
  let ended = false;
  const close = () => {
    if (phrase.length) phrases.push(html`<span class="py-phrase">${phrase}</span>`);
    phrase = [];
    ended = false;
  };
  const pairs = pinyinPairs(text, tokens);
  pairs.forEach(([sign, syllable], i) => {
    if (sign === '\n') {
      close();
      phrases.push(html`<br>`);
      return;
    }
    const hangs = i > 0 && HANGS.test(sign);
    if (ended && !hangs) close();
    ended ||= ENDS_PHRASE.test(sign) || isPinyinDot(sign);
    const next = pairs[i + 1]?.[0] ?? '';
    const kinds =
      (isPinyinDot(sign) ? ' py-pair--gap' : '') +
      (LEADS.test(sign) ? ' py-pair--lead' : '') +
      (hangs ? ' py-pair--mark' : '') +
      (HANGS.test(next) ? ' py-pair--marked' : '');
    phrase.push(pairMarkup(sign, syllable, kinds));
  });
  close();
  return html`${phrases}`;
}
