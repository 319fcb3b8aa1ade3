import { expect, onTestFinished, test, vi } from 'vitest';
import type { Home } from './home-state';
import { createLatePages } from './late-pages';

/** A home page whose catalogue comes when the answered function is called. */
function openEarly() {
  const panel = document.createElement('div');
  panel.id = 'panel-home';
  document.body.append(panel);
  let arrive = () => {};
  const arrived = new Promise<void>(resolve => (arrive = resolve));
  vi.stubGlobal('LMR_CONTENT_CONFIG', { contentScriptBase: '' });
  vi.stubGlobal('__lmrScripts', new Map([['home-directories.js', arrived]]));
  onTestFinished(() => {
    panel.remove();
    vi.unstubAllGlobals();
  });
  const home = {} as Home;
  Object.assign(home, createLatePages(home));
  const opened: unknown[] = [];
  async function load(): Promise<unknown[]> {
    home.catalog.openCatalogFromList = (_kind, id) => opened.push(id);
    arrive();
    await new Promise(resolve => setTimeout(resolve));
    return opened;
  }
  return { panel, load, ...home.catalog };
}

test('of two authors that are tapped before the catalogue has come the last one opens', async () => {
  const { openCatalogFromList, load } = openEarly();
  for (const id of [1, 2]) openCatalogFromList('author', id);
  expect(await load()).toEqual([2]);
});

test('who has gone on to another tab, or home again, before the catalogue has come stays there', async () => {
  const left = openEarly();
  left.openCatalogFromList('author', 1);
  left.panel.hidden = true;
  expect(await left.load()).toEqual([]);
  left.panel.remove();

  const home = openEarly();
  home.openCatalogFromList('author', 1);
  home.closeCatalog();
  expect(await home.load()).toEqual([]);
});
