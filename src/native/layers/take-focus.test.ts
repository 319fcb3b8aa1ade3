/*
 * Stacks a page and a dialog, each opened while the focus was in what lies beneath, and follows
 * document.activeElement as they close.
 */
import { expect, test } from 'vitest';

const open = (id: string) =>
  window.LmrLayers!.open({
    key: id,
    kind: 'dialog',
    element: document.getElementById(id)!,
    focus: 'button',
  });
const close = (id: string) => window.LmrLayers!.close(id, 'replaced');

function twoLayers() {
  document.body.innerHTML = `
    <button id="opener"></button>
    <div id="page" hidden><button id="row"></button></div>
    <div id="dialog" hidden><button id="yes"></button></div>`;
  const byId = (id: string) => document.getElementById(id)!;
  byId('opener').focus();
  open('page');
  expect(document.activeElement!.id).toBe('row');
  open('dialog');
  expect(document.activeElement!.id).toBe('yes');
  return byId;
}

test('layers that close together give the focus back, also when a row between them has gone', () => {
  const byId = twoLayers();
  // The dialog would give the focus back to row. Without it, the close of the page has to reach
  // opener.
  byId('row').remove();
  close('dialog');
  close('page');
  expect(document.activeElement!.id).toBe('opener');
});

test('a page that closes beneath a dialog leaves the focus in the dialog', () => {
  twoLayers();
  // The focus is neither in the page nor in a hidden element, so it stays.
  close('page');
  expect(document.activeElement!.id).toBe('yes');
});
