/** Turns a line into characters that each move on their own, and back. */
import { DIVINE_MODE } from './constants';
import { lacksGlyph } from './missing-glyphs';

const { ATTR, CLASS, SELECTOR } = DIVINE_MODE;

const UNITS = '.py-pair, ruby';
const STRAYS = `.${CLASS.DIVINE_CHAR}, rt, rp, .py-top, .py-char`;
const ROWS = '.punctuation-line-break-container';
const FULLSCREEN_TITLE = `${SELECTOR.FULLSCREEN} #lyric-content .lyric-line:first-child:not(.translation)`;
/** Signs that end a phrase, and all that never begin a line. */
const ENDS_PHRASE = /[，。,．；;、：:！？!?·]/;
const HANGS = /[，。,.．；;、：:！？!?”’」』》）)…·]/;
const LETTER = /[a-z\d]/i;

/** What a wrapped line or title row held before, to be put back as it was. */
const originals = new WeakMap<Element, Node[]>();

const span = (className: string) => Object.assign(document.createElement('span'), { className });
const seconds = (value: number) => `${value.toFixed(2)}s`;

function animated(content: Node | string, index: number): HTMLElement {
  const character = span(CLASS.DIVINE_CHAR);
  const offset = Math.random() > 0.5 ? '-10px' : '10px';
  const delay = 0.05 * index + 0.1 * Math.random();
  const period = 2.5 + 0.15 * (index % 3);
  const firstRun = 0.5 + period;
  character.append(content);
  character.style.cssText = `opacity: 0; transform: translateY(${offset}); --char-appear-offset: ${offset};
    animation: charAppearAndFloat ${seconds(firstRun)} ease-out ${seconds(delay)} forwards,
      charFloat ${seconds(period)} ease-in-out ${seconds(delay + firstRun)} infinite`;
  return character;
}

export function createCharSpan(character: string, index: number): HTMLElement {
  const made = animated(character, index);
  made.classList.toggle('lmr-glyph-sys', lacksGlyph(character));
  return made;
}

/** A character and its pinyin move as one. */
export const wrapPinyinElement = (unit: Element, index: number) => animated(unit.cloneNode(true), index);

const signOf = (character: Element) => (character.querySelector('.py-char') ?? character).textContent ?? '';

/** The browser would break between any two boxes: before a comma, or inside a word. */
function phrased(characters: HTMLElement[], byPhrase: boolean): HTMLElement[] {
  const groups: HTMLElement[] = [];
  let before = '';
  for (const character of characters) {
    const sign = signOf(character);
    const clings = HANGS.test(sign) || (LETTER.test(sign) && LETTER.test(before));
    if (!clings || !groups.length) groups.push(span('divine-unbroken'));
    groups.at(-1)!.append(character);
    before = sign;
  }
  if (!byPhrase) return groups;
  const phrases: HTMLElement[] = [];
  let ended = true;
  for (const group of groups) {
    if (ended) phrases.push(span('divine-phrase'));
    phrases.at(-1)!.append(group);
    ended = ENDS_PHRASE.test(group.textContent!);
  }
  return phrases;
}

/** Builds the new content apart from the page. The count runs on through all that it is given. */
function createBuilder(byPhrase: boolean): (parent: Node) => Node[] {
  let index = 0;

  function rows(container: Element): Node {
    const copy = container.cloneNode(false) as Element;
    for (const row of container.childNodes) {
      const isRow = row instanceof HTMLElement;
      if (!isRow && !(row instanceof Text && row.data.trim())) continue;
      const made = copy.appendChild(document.createElement('div'));
      if (isRow) made.style.textAlign = row.style.textAlign || getComputedStyle(row).textAlign || 'center';
      made.append(...build(isRow ? [...row.childNodes] : [row]));
    }
    return copy;
  }

  function build(nodes: Node[]): Node[] {
    const built: Node[] = [];
    const run: HTMLElement[] = [];
    const endRun = (...next: Node[]) => void built.push(...phrased(run.splice(0), byPhrase), ...next);
    const walk = (node: Node): void => {
      if (node instanceof Text && node.data.trim()) {
        for (const sign of node.data) {
          if (sign === '\n') endRun();
          else if (sign === ' ' || sign.trim()) run.push(createCharSpan(sign, index++));
        }
      }
      if (!(node instanceof Element) || node.matches(STRAYS)) return;
      if (node.matches(UNITS)) run.push(wrapPinyinElement(node, index++));
      else if (node.matches(ROWS)) endRun(rows(node));
      else node.childNodes.forEach(walk);
    };
    nodes.forEach(walk);
    endRun();
    return built;
  }

  return parent => build([...parent.childNodes]);
}

export function cleanupDivineChars(line: Element | null): void {
  if (!line) return;
  for (const box of [line, ...line.querySelectorAll('.split-lyric-container div')]) {
    const before = originals.get(box);
    originals.delete(box);
    // A line that its page has written anew meanwhile keeps the new words.
    if (before && box.querySelector(`.${CLASS.DIVINE_CHAR}`)) box.replaceChildren(...before);
  }
  line.removeAttribute(ATTR.DIVINE_WRAPPED);
  line.removeAttribute(ATTR.EARLY_FADE_TRIGGERED);
}

export function prepareLineForWrapping(line: Element): void {
  cleanupDivineChars(line);
  line.setAttribute(ATTR.DIVINE_WRAPPED, 'processing');
}

/** A line that is wrapped already starts over. */
export function wrapSingleLine(line: Element): void {
  const isTitle = line.matches(FULLSCREEN_TITLE);
  if (isTitle && !line.querySelector('.split-lyric-container')) return;
  prepareLineForWrapping(line);
  // Prose fills its lines; verse breaks at its marks.
  const build = createBuilder(!line.classList.contains(CLASS.TRANSLATION));
  for (const box of isTitle ? line.querySelectorAll('.split-lyric-container > div') : [line]) {
    const content = build(box);
    originals.set(box, [...box.childNodes]);
    box.replaceChildren(...content);
  }
  line.setAttribute(ATTR.DIVINE_WRAPPED, 'true');
}
