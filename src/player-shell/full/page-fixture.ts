import { vi } from 'vitest';
import { mountMarkup } from '../../../test/page';
import { QUIET_APP } from '../../../test/quiet-app';
import { installAssetBase } from '../../kernel/assets/asset-base';
import { createPartRegistry } from '../../kernel/part-registry';
import { installPullRefresh } from '../../lanes/pull-refresh';
import { publishLayers } from '../../native/layers/overlay-stack';
import type { NativeApp } from '../../native/native-app';
import { installNextLane } from '../../native-player/lyrics/next-lane';
import { setUpPlayer } from '../core/player-fixture';
import { createReader } from '../follow-read/reader';
import { installLyricsPanel } from '../lyrics-panel/lyrics-facade';
import { installHeroExpand } from '../mini/hero-open';
import { installLyricChrome } from '../mode/lyric-chrome';
import { installModeRegistry } from '../mode/mode-registry';
import { installModeSheet } from '../mode/mode-sheet';
import { installCoverColour } from '../mode/queue-colour';
import { installPlayerSheets } from '../sheets/player-sheets';
import { installSleepTimer } from '../sheets/sleep-timer';
import { installFullPlayerView } from './full-player-view';
import { installScrollHold } from './scroll-hold';
import { installVinylStage } from './vinyl-stage';

type Answers = Record<string, unknown>;

/** The player's page over a player of its own. `answers` are the server's, by the beginning of the path. */
export async function setUpPage(answers: Answers = {}, native: Partial<NativeApp> = {}) {
  const { core } = setUpPlayer();
  // Every path asked through fetchJson, in order, including those answered with an error.
  const asked: string[] = [];
  window.LMR_CONTENT_CONFIG = {
    mediaBase: location.origin,
    contentApiBase: `${location.origin}/content`,
    apiUrl: (name: string) => `${location.origin}/none/${name}`,
    images: { playFull: 'play.png', pauseFull: 'pause.png', loopKeep: 'loop_keep.png' },
  } as unknown as Window['LMR_CONTENT_CONFIG'];
  // Later spreads win: the quiet defaults, then the signed-in user and the answers, then whatever
  // the test passes as native. A test that passes its own fetchJson therefore bypasses both
  // answers and asked.
  window.LumoraNativeApp = {
    ...QUIET_APP,
    currentUser: () => ({ logged_in: true, id: 1 }),
    async fetchJson(path: string) {
      asked.push(path);
      // The first matching beginning wins, in the order of the table. With 'works' before
      // 'works/7', the path 'works/7' gets the answer for 'works', so longer beginnings belong
      // first.
      const answer = Object.entries(answers).find(([start]) => path.startsWith(start))?.[1];
      if (answer instanceof Error) throw answer;
      // An Error has been thrown above, a function is called with the path, and other values are
      // returned as they are. No match, null or undefined gives an empty object; a function's own
      // null is passed through.
      return typeof answer === 'function' ? answer(path) : (answer ?? {});
    },
    ...native,
  } as unknown as NativeApp;
  window.LmrPlayerWebDoor = createPartRegistry();
  // Opening the page sets classes on both body and root, and tests in one file share the document,
  // so both start empty.
  document.body.className = '';
  document.documentElement.className = '';
  // The phases live on window too; a page left open by the previous test would otherwise count as
  // open here.
  delete window.__lmrPlayerPhases;
  // The page finds its elements by id, so all markup must be mounted before create below.
  await mountMarkup('player-shell/full/full-player.html');
  await mountMarkup('player-shell/mode/mode-picker.html');
  await mountMarkup('player-shell/sheets/study-extras.html');
  publishLayers();
  installAssetBase();
  installPullRefresh();
  installNextLane();
  installLyricsPanel();
  installCoverColour();
  installLyricChrome();
  installModeRegistry();
  installModeSheet();
  installVinylStage();
  installSleepTimer();
  installPlayerSheets();
  installHeroExpand();
  installScrollHold();
  installFullPlayerView();
  window.LmrFullPlayerFollow = { create: createReader };

  const toasts: string[] = [];
  const onToast = (text: string) => void toasts.push(text);
  const miniBar = { syncNow: vi.fn(), setVisible: vi.fn(), openQueue: vi.fn(), closeQueue: vi.fn() };
  const onPlayQueue = vi.fn(async () => true);
  const onClose = vi.fn();
  // Needs the installs above: the view and the sleep timer are both read from window here.
  const page = window.LmrFullPlayerView!.create({
    core,
    miniBar,
    sleepTimer: window.LmrSleepTimer!.create({ core, onToast }),
    images: window.LMR_CONTENT_CONFIG!.images,
    onToast,
    onPlayQueue,
    onNeedLogin: vi.fn(),
    onClose,
  });
  return { core, page, toasts, asked, miniBar, onPlayQueue, onClose };
}

/**
 * T is only the caller's word for the element's type. The lookup runs on each call, so it also
 * finds markup mounted since the last one.
 */
export const $ = <T extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as T;
