import { beforeEach, expect, test, vi } from 'vitest';
import { createOpenClose, type OpenClose } from './open-close';
import { $, setUpPage } from './page-fixture';
import type { PageParts, PageState } from './page-state';

const nothing = () => {};
/** Parts of the page that do nothing whatever they are asked. */
const idle = new Proxy({}, { get: () => nothing });

let state: PageState;
let page: OpenClose;
let questions: (() => void)[];
const isClosed = () => vi.waitFor(() => expect($('panel-player').hidden).toBe(true));

beforeEach(async () => {
  const { core, miniBar } = await setUpPage();
  core.setQueue([{ id: 7, title: '静夜思' }], 0);
  questions = [];
  state = {
    core,
    miniBar,
    panel: $('panel-player'),
    els: { followSaveSheet: $('full-follow-save-sheet') },
    modeRegistry: {
      ...{ onOpen: async () => true, onClose: async () => {} },
      ...{ surfaceOwner: () => 'web-shell', getModeId: () => 'color' },
    },
    modeSheet: idle,
    sleepTimer: idle,
    onClose: nothing,
    isOpen: false,
    pendingRec: false,
  } as unknown as PageState;
  const follow = {
    syncFollowReadHint: nothing,
    maybeAskSaveRec: (done: () => void) => questions.push(done),
  };
  const parts = new Proxy({ follow }, { get: (known, name) => (name === 'follow' ? known.follow : idle) });
  page = createOpenClose(state, parts as unknown as PageParts);
  page.open();
  await vi.waitFor(() => expect($('panel-player').classList).toContain('is-expanded'));
  state.pendingRec = true;
  page.close();
});

test('a recording holds the page until the user has decided about it', async () => {
  $('full-follow-save-sheet').hidden = false;
  page.close();
  expect([questions.length, state.isOpen, $('panel-player').hidden]).toEqual([1, true, false]);
  questions[0]!();
  await isClosed();
  expect(state.pendingRec).toBe(false);
});

test('when the question never shows, the next close lets the page go', async () => {
  page.close();
  await isClosed();
  expect(questions).toHaveLength(1);
});
