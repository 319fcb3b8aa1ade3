/*
 * Paints hostile text through the `html` tag and reads it back from the DOM, where it must come
 * out unchanged as text and as an attribute.
 */
import { expect, test } from 'vitest';
import { html, paint, toElement } from './html';

test('outside text stays text, nested markup and lists stay markup', () => {
  const host = document.createElement('div');
  const title = `<img src=x onerror=alert(1)>"'&`;
  paint(host, html`<ul title="${title}">${[1, 2].map(n => html`<li>${n}${title}</li>`)}${null}${false}</ul>`);
  expect(host.querySelectorAll('li')).toHaveLength(2);
  expect(host.querySelector('img')).toBeNull();
  expect(host.querySelector('ul')!.title).toBe(title);
  expect(host.querySelector('li')!.textContent).toBe(`1${title}`);
});

// Zero is falsy, but unlike null or false it must not vanish.
test('a zero is a value', () => {
  expect(toElement(html`<b>${0}</b>`).textContent).toBe('0');
});
