/*
 * Checks which names an old book carries on its label, and how a long one is cut to fit. The table
 * runs rows through both the names and the dotted title, which still gives a bare name where the
 * label has none.
 */
import { expect, test } from 'vitest';
import { loadStyles } from '../../test/page';
import { resolveAsset } from '../kernel/assets/asset-base';
import { type BookRow, bookElement, bookNames, clipBookNames, dottedTitle } from './guji-book';

test.each<[Partial<BookRow>, string[], string]>([
  [{ name: ' 庄子 ', jibie: 2 }, ['庄子'], '庄子'],
  [{ name: '逍遥游', parent_name: '庄子', jibie: 3 }, ['逍遥游', '庄子'], '庄子·逍遥游'],
  [{ name: '逍遥游', level: '3' }, ['逍遥游'], '逍遥游'],
  [{ name: '经部', jibie: 1 }, [], '经部'],
  [{ parent_name: '庄子', jibie: 3 }, [], ''],
])('the label of %o', (row, names, title) => {
  expect([bookNames({ id: 1, ...row }), dottedTitle({ id: 1, ...row })]).toEqual([names, title]);
});

test('a long name is cut to its label, and whole again when there is room', async () => {
  await loadStyles();
  window.resolveZanferAsset = resolveAsset;
  const name = '昭明文选卷第一赋甲京都上班孟坚两都赋';
  const book = bookElement({ id: 1, name, jibie: 2 })!;
  const label = book.querySelector<HTMLElement>('.name')!;
  // Clipping measures heights, and a book outside the document has none, so its name would stay
  // uncut.
  document.body.append(book);
  clipBookNames(book);
  expect(label.textContent).toMatch(/^昭明文选.*…$/);
  expect(label.scrollHeight).toBeLessThanOrEqual(label.clientHeight + 1);
  // The second clipping starts from the title attribute, which still holds the whole name.
  book.style.height = '900px';
  clipBookNames(book);
  expect(label.textContent).toBe(name);
  book.remove();
});
