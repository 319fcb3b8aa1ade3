import { expect, test } from 'vitest';
import { concealLayer, FIRST_CONTROL, revealLayer } from './take-focus';

function twoLayers() {
  document.body.innerHTML = `
    <button id="opener"></button>
    <div id="page" hidden><button id="row"></button></div>
    <div id="dialog" hidden><button id="yes"></button></div>`;
  const byId = (id: string) => document.getElementById(id)!;
  byId('opener').focus();
  revealLayer(byId('page'), FIRST_CONTROL);
  expect(document.activeElement!.id).toBe('row');
  revealLayer(byId('dialog'), FIRST_CONTROL);
  expect(document.activeElement!.id).toBe('yes');
  return byId;
}

test('layers that close together give the focus back, also when a row between them has gone', () => {
  const byId = twoLayers();
  byId('row').remove();
  concealLayer(byId('dialog'));
  concealLayer(byId('page'));
  expect(document.activeElement!.id).toBe('opener');
});

test('a page that closes beneath a dialog leaves the focus in the dialog', () => {
  const byId = twoLayers();
  concealLayer(byId('page'));
  expect(document.activeElement!.id).toBe('yes');
});
