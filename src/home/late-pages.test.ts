import { expect, onTestFinished, test, vi } from 'vitest';
import type { Home } from './home-state';
import { createLatePages } from './late-pages';

/** A home page whose catalogue comes when the answered function is called. */
function openEarly() {
  const main = document.body.appendChild(document.createElement('main'));
  main.innerHTML = '<div></div><div hidden></div><div hidden></div>';
  let arrive = () => {};
  const arrived = new Promise<void>(resolve => (arrive = resolve));
  vi.stubGlobal('LMR_CONTENT_CONFIG', { contentScriptBase: '' });
  vi.stubGlobal('__lmrScripts', new Map([['home-directories.js', arrived]]));
  onTestFinished(() => {
    main.remove();
    vi.unstubAllGlobals();
  });
  const home = {} as Home;
  Object.assign(home, createLatePages(home));
  const opened: unknown[] = [];
  async function load(): Promise<unknown[]> {
    home.catalog.openCatalogFromList = (_kind, id) => opened.push(id);
    arrive();
    // A timer fires after the pending promise callbacks, so a late opening would be recorded by
    // now.
    await new Promise(resolve => setTimeout(resolve));
    return opened;
  }
  const showTab = (index: number) => {
    for (const [at, panel] of [...main.children].entries()) (panel as HTMLElement).hidden = at !== index;
  };
  return { showTab, load, ...home.catalog };
}

test('of two authors that are tapped before the catalogue has come the last one opens', async () => {
  const { openCatalogFromList, load } = openEarly();
  for (const id of [1, 2]) openCatalogFromList('author', id);
  expect(await load()).toEqual([2]);
});

test.each([
  [0, 1],
  [1, 2],
])('who has gone on from tab %i to %i before the catalogue has come stays there', async (from, to) => {
  const { showTab, openCatalogFromList, load } = openEarly();
  showTab(from);
  openCatalogFromList('author', 1);
  showTab(to);
  expect(await load()).toEqual([]);
});

test('who has gone home again before the catalogue has come stays there', async () => {
  const { openCatalogFromList, closeCatalog, load } = openEarly();
  openCatalogFromList('author', 1);
  closeCatalog();
  expect(await load()).toEqual([]);
});
