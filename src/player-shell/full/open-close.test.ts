/*
 * Checks that closing can be put off by the follow part and finished later through the callback it
 * was given. The real open and close code runs on the real markup and player core, while the other
 * parts are stubs. The steps depend on each other: the page must be fully up before it is closed,
 * and the callback exists only after that first close.
 */
import { expect, test, vi } from 'vitest';
import { playerPhases } from '../../kernel/player-phase';
import { createOpenClose } from './open-close';
import { $, setUpPage } from './page-fixture';
import type { PageParts, PageState } from './page-state';

const nothing = () => {};
/** Parts of the page that do nothing whatever they are asked. */
const idle = new Proxy({}, { get: () => nothing });

test('a recording holds the page until the user has decided about it', async () => {
  const { core, miniBar } = await setUpPage();
  // open() refuses without a track unless follow holds a take, and the follow stub below has no
  // holdsTake to ask.
  core.setQueue([{ id: 7, title: '静夜思' }], 0);
  const state = {
    core,
    miniBar,
    panel: $('panel-player'),
    modeRegistry: {
      onOpen: async () => true,
      onClose: async () => {},
      // An owner that doesn't begin with 'native-' counts as drawn by the web.
      surfaceOwner: () => 'web-shell',
      getModeId: () => 'color',
    },
    modeSheet: idle,
    sleepTimer: idle,
    sheets: [],
    onClose: nothing,
  } as unknown as PageState;
  let decide: (() => void) | undefined;
  // Holds only the first time. The second close, started by the callback, finds decide set, gets
  // false and goes through, also when finishClose asks once more.
  const holdsPage = (close: () => void) => {
    if (decide) return false;
    decide = close;
    return true;
  };
  const parts = new Proxy({}, { get: (_, name) => (name === 'follow' ? { holdsPage } : idle) });
  const page = createOpenClose(state, parts as PageParts);
  page.open();
  await vi.waitFor(() => expect($('panel-player').classList).toContain('is-expanded'));
  page.close();
  expect([playerPhases().page, $('panel-player').hidden]).toEqual(['asking', false]);
  decide!();
  // The panel is hidden only after the collapse timer of 300 ms, so the test has to wait for it.
  await vi.waitFor(() => expect($('panel-player').hidden).toBe(true));
});
