/*
 * Lays out a real slide with the app's own stylesheets, lets the browser break its text, and reads
 * back which sign begins each line. The caption is tried at a hundred widths, and the only
 * punctuation allowed at a line start is an opening “ or 《.
 */
import { expect, test } from 'vitest';
import './home.css';
import '../styles/components.css';
import { slideElement } from './slide';

/** The signs that begin a line, as the browser has broken the text. */
function lineStarts(block: Element): string[] {
  const starts: string[] = [];
  let above = 0;
  const texts = document.createTreeWalker(block, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  while (texts.nextNode()) {
    const { data } = texts.currentNode as Text;
    for (let at = 0; at < data.length; at++) {
      range.setStart(texts.currentNode, at);
      range.setEnd(texts.currentNode, at + 1);
      const { bottom } = range.getBoundingClientRect();
      // A sign whose bottom lies more than 5 px below the lowest one so far begins a new line;
      // smaller differences belong to the same line.
      if (bottom > above + 5) starts.push(data[at]!);
      above = Math.max(above, bottom);
    }
  }
  return starts;
}

test('no line of a slide begins with a mark, however narrow the phone', () => {
  const slide = slideElement({
    id: 1,
    title: '登幽州台歌',
    artist: '陈子昂',
    rec_text: '“不亦说乎？”君不见黄河之水天上来，奔流到海不复回。',
  });
  document.body.replaceChildren(slide);
  const caption = slide.querySelector<HTMLElement>('.home-slide-caption')!;
  const starts = Array.from({ length: 100 }, (_, more) => {
    caption.style.flex = `0 0 ${100 + more}px`;
    return [...caption.children].flatMap(lineStarts);
  }).flat();
  // 君 stands inside the text, so finding it at a line start proves that the text did wrap and that
  // the next check has something to judge.
  expect(starts).toContain('君');
  expect(starts.filter(sign => /[^\p{L}“《]/u.test(sign))).toEqual([]);
});
