/*
 * Draws rows into a bare element and checks both the DOM and the return value: elements outlive a
 * change of order and text, and a long list takes several calls.
 */
import { expect, onTestFinished, test } from 'vitest';
import { renewConversations } from './conversation-rows';
import { toRows } from './records';

const row = (id: number, last_message: string) => ({ conversation_id: id, user_id: id, last_message });
const rowsOf = (...rows: object[]) => toRows(rows, 99);

test('a conversation stays the same element, and gets its news in place', () => {
  const host = document.createElement('div');
  document.body.append(host);
  onTestFinished(() => host.remove());
  const show = (...rows: object[]) => renewConversations(host, rowsOf(...rows), () => '/face.png');
  show(row(1, '甲'), row(2, '乙'), row(3, '丙'));
  const [first, second, third] = host.querySelectorAll<HTMLElement>('button');
  const face = second!.querySelector('img');
  second!.focus();

  // Row 3 moves to the front with new text, and the focused row 2 goes last with new text and a
  // count of 4.
  show(row(3, '丁'), row(1, '甲'), { ...row(2, '戊'), self_unread_count: 4 });
  expect([...host.children]).toEqual([third, first, second]);
  expect(document.activeElement).toBe(second);
  expect(second!.querySelector('img')).toBe(face);
  expect([second!.textContent, third!.textContent].map(text => text.replace(/\s/g, ''))).toEqual([
    '用户4戊',
    '用户丁',
  ]);
});

test('hundreds of conversations are drawn bit by bit, in their order', () => {
  const host = document.createElement('div');
  const rows = rowsOf(...Array.from({ length: 300 }, (_, at) => row(at + 1, '')));
  // At 60 new rows a call, 300 rows get false four times and true at the fifth, so this ends at 5.
  let calls = 1;
  while (!renewConversations(host, rows, () => '')) calls++;
  expect(calls).toBeGreaterThan(2);
  expect([...host.children].map(item => Number((item as HTMLElement).dataset['userId']))).toEqual(
    rows.map(({ user_id }) => user_id),
  );
});
