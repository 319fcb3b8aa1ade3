/** The moments at which screen and page hand over to each other, and the screen's lock. */

import type { NativeEvents } from '../../kernel/native-bridge';
import { isScreenOpen } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import {
  afterFrame,
  currentFullModeId,
  find,
  fullPlayerApi,
  isUnseen,
  nativeChromeLayoutAndLyrics,
  nativeUsesFog,
  panelHas,
  playerPanel,
  type Report,
  rootHas,
  styleOf,
} from '../screen/screen-reads';
import type { ScreenState } from '../screen/screen-state';
import { check, each, first, isTall, type Row } from './check-frame';
import { settleHomeTopChromeAccept } from './home-repair';

/** By then the lock's key has hidden itself. */
const LOCK_MS = 3200;
const FLASH_MS = 120;
const WEB_MODE_MS = 80;
const WHITE = 'rgb(255, 255, 255)';
/** The web player's bare backdrop. */
const GREEN = 'rgb(61, 82, 68)';

const fillOf = (selector: string) => styleOf(selector, 'background-color').slice(0, 40);
const visibilityOf = (selector: string) => styleOf(selector, 'visibility');

/**
 * Two questions about a locked screen in a tall layout: has the lock key gone, and are the lyrics
 * still there? The second table ends in a row that holds by itself, so it records 'ok' too. An
 * absent scrollVis is caught first, before a fallback number could be taken for a real state.
 */
function judgeLock({ n, on, has, text, texts, flags }: Report): void {
  const layout = text('chromeLayout');
  if (!on('showing') || !on('locked') || !isTall(layout)) return;
  each('native-lock.hide', [[on('lockShown'), 'still-shown', 'hide', { locked: 1, layout }]]);
  const rows: Row[] = [
    [!has('scrollVis'), 'no-vis', '', { lyricGone: -1 }],
    [isUnseen(n('scrollVis')), 'lyric-gone', '', { lyricGone: 1 }],
    [true, 'ok', '', { lyricGone: 0 }],
  ];
  const facts = { scrollVis: n('scrollVis', -1), fabVis: flag(on('lockShown')), key: 'lyrics' };
  first('native-lock.lyrics', rows, {
    ...facts,
    ...flags('lockAutoHidden'),
    ...texts('modeId chromeLayout'),
  });
}

/**
 * A frame and 80 ms lie between the switch and this look, so a mode changed again or a closed
 * player ends it in silence. Otherwise the page must have taken over: screen closed, panel visible
 * and expanded, immersive host neither hidden nor parked.
 */
function judgeWebMode(id: string): void {
  if (currentFullModeId() !== id || !fullPlayerApi()?.isOpen()) return;
  const rows: Row[] = [
    [isScreenOpen(), 'overlay-open'],
    [playerPanel()?.hidden, 'panel-hidden'],
    [!panelHas('is-expanded'), 'not-expanded'],
    [find('#full-immersive-host:is([hidden], .is-parked)'), 'host-empty', '', { host: 0 }],
  ];
  first('native-mode.web-hidden', rows, { id, key: id });
}

/** What the sliding screen uncovers. */
function judgeUncovered(): void {
  const bar = { vis: visibilityOf('.topbar'), bg: fillOf('.topbar'), key: 'topbar' };
  const home = { homeVis: visibilityOf('#panel-home'), pageBg: fillOf('html'), key: 'home' };
  // The bar and the home panel get a table each, so a fault in the bar doesn't keep one in the
  // panel from being told.
  first(
    'native-ui.sheet-out',
    [
      [bar.vis === 'hidden', 'topbar-hidden'],
      [bar.bg === WHITE, 'topbar-white'],
    ],
    bar,
  );
  first(
    'native-ui.sheet-out',
    [
      [home.homeVis === 'hidden', 'home-hidden'],
      [home.pageBg === WHITE, 'page-white'],
    ],
    home,
  );
}

export const handOverChecks = (env: ScreenState) => ({
  settleNativeOpenPadAccept(): void {
    void settleHomeTopChromeAccept('open');
    void afterFrame(env).then(() => {
      // Only the stretch in which the native player is up but its sheet hasn't settled counts
      // here; a home panel hidden that soon is too early.
      if (!rootHas('lmr-native-player-ui') || rootHas('lmr-player-sheet-settled')) return;
      const facts = { vis: visibilityOf('#panel-home'), pageBg: fillOf('html'), settled: 0 };
      each('native-ui.open-pad', [[facts.vis === 'hidden', 'home-hidden-early', 'pad']], facts);
    });
  },
  settleNativeWebModeAccept: (id: string): void =>
    void afterFrame(env).then(() => setTimeout(() => judgeWebMode(id), WEB_MODE_MS)),
  // The page's styles are read at once. The screen is asked twice, with the fog reading for fogRun
  // and with the default one for winOpaque.
  settleSheetOut(): void {
    judgeUncovered();
    check(env, { read: 'fog' }, ({ n, on }) => {
      const facts = { fogRun: n('fogRun'), winOpaque: 0, nativeOpen: 1 };
      // A running fog makes the row hold either way; the mode decides whether that is 'ok' or
      // 'fog-stuck'.
      each('native-sheet.out', [[on('fogRun'), nativeUsesFog() ? 'ok' : 'fog-stuck', 'out']], facts);
    });
    check(env, {}, ({ n, on }) =>
      each('native-sheet.out', [[on('winOpaque'), 'win-bg', 'out']], {
        fogRun: 0,
        winOpaque: n('winOpaque'),
      }),
    );
  },
  settleNativeCloseFlashAccept(): void {
    setTimeout(() => {
      // A player opened again within the 120 ms, or not yet gone, says nothing about a flash on
      // closing.
      if (isScreenOpen() || rootHas('lmr-full-player-open')) return;
      const bg = fillOf('#panel-player:not([hidden]) .full-player');
      each('native-ui.close', [[bg === GREEN, 'green-flash', '', { bg }]]);
    }, FLASH_MS);
  },
  settleNativeLockHideAccept: (): void =>
    check(env, { ms: LOCK_MS, read: nativeChromeLayoutAndLyrics }, judgeLock),
  settleNativeLockRevealAccept({
    locked,
    autoHidden,
    layout,
    shown,
  }: NativeEvents['LumoraPlayerUi']['lockChrome']): void {
    // Judged from the event alone, with no reading of the screen. A key that hid by itself is as
    // it should be, so only a locked tall screen whose key is missing without that is told.
    if (!locked || autoHidden || shown || !isTall(layout)) return;
    probe('native-lock.reveal', { reason: 'still-hidden', locked: 1, shown: 0, layout, key: 'reveal' });
  },
});
