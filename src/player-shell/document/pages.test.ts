/*
 * Checks how paginate shares blocks of known heights among pages, reading each page back as the
 * numbers of its blocks.
 */
import { expect, test } from 'vitest';
import { paginate } from './pages';

function blocksOf(heights: number[]): HTMLElement[] {
  return heights.map((height, i) => {
    const block = document.createElement('div');
    block.style.height = `${height}px`;
    block.textContent = String(i);
    return block;
  });
}

// A body is about 1517.5 px high: 1000 + 517 still fits, 1000 + 518 doesn't.
test.each([
  ['what just fits stays', [1000, 517, 10], ['01', '2']],
  ['what doesn’t fit goes on', [1000, 518, 10], ['0', '12']],
  ['more than a page has one for itself', [2000, 10], ['0', '1']],
  ['nothing needs no page', [], []],
])('a page never cuts a piece: %s', (_, heights, pages) => {
  const papers = paginate(blocksOf(heights), 'song');
  expect(papers.map(paper => paper.querySelector('.lmr-doc-paper__body')!.textContent)).toEqual(pages);
});
