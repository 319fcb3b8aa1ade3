import { afterAll, beforeAll, expect, test } from 'vitest';
import { html, toElement } from '../../kernel/html';
import { bindEmojis } from './field-tools';

const page = toElement(html`
  <div tabindex="-1">
    <textarea></textarea>
    <div><button type="button"></button><div class="emoji-picker"></div></div>
  </div>`);
const dialog = toElement(html`<div><input></div>`);
const field = page.querySelector('textarea')!;
const button = page.querySelector('button')!;
const picker = page.querySelector('.emoji-picker')!;

beforeAll(() => {
  document.body.append(page, dialog);
  bindEmojis(field, button, picker, 'cell');
});
afterAll(() => {
  for (const element of [page, dialog]) element.remove();
});

/** Whether the emojis are still open, whether the key is left for the page, and what has the focus after it. */
function press(more: KeyboardEventInit = {}) {
  const event = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true, ...more });
  const isLeft = document.activeElement!.dispatchEvent(event);
  return [picker.matches('.show'), isLeft, document.activeElement];
}

test('Escape closes the emojis wherever the focus is, which stays unless it goes with them', () => {
  // Safari gives a button that is clicked no focus: what holds it gets that.
  for (const [before, after] of [
    [field, field],
    [page, page],
    [picker.querySelector('button')!, button],
  ]) {
    button.click();
    before!.focus();
    expect(press()).toEqual([false, false, after]);
  }
  expect(press()).toEqual([false, true, button]);
});

test('Escape leaves the emojis open when it is meant for a word, a dialog above them, or another page', () => {
  button.click();
  field.focus();
  expect(press({ keyCode: 229 })).toEqual([true, true, field]);
  window.LmrLayers!.open({ key: 'question', kind: 'dialog', element: dialog });
  expect(press()).toEqual([true, true, dialog]);
  window.LmrLayers!.close('question');
  // Back has closed their page.
  page.hidden = true;
  expect(press()).toEqual([true, true, field]);
  page.hidden = false;
  expect(press()).toEqual([false, false, field]);
});
