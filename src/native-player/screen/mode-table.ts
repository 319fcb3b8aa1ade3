/** The player's modes as the screen is told them, and who draws one in the end. */

import type { ScreenSpec } from '../../kernel/native-bridge';
import { isScreenOpen, isScreenReady } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { NO_EXTRAS } from '../../player-shell/mode/mode-spec';
import {
  currentFullModeId,
  find,
  fullPlayerApi,
  isOverlayGone,
  layerFacts,
  nativeChromeState,
  nativeModeSpec,
  panelHas,
  playerPanel,
  type Report,
  tell,
} from './screen-reads';
import { env } from './screen-state';

export const overlayCapable = (): boolean => window.LmrNativePlayerMode!.nativeOverlayCapable();

/**
 * Fills the gaps, so the screen gets a value for each field. The mode's own extras are spread last
 * and win over the defaults.
 */
export function packNativeSpec(id: string): ScreenSpec {
  const { nativeUi, chrome = '', bg, lyric = '', vinyl = false, extras } = nativeModeSpec(id);
  return {
    id,
    nativeUi,
    chrome,
    bg: bg || 'none',
    lyric,
    vinyl,
    extras: { ...NO_EXTRAS, paperInk: false, ...extras },
  };
}

export function pushNativePlayerModes(): void {
  if (!isScreenOpen()) return;
  const modes = (fullPlayerApi()?.listModes() ?? []).map(({ id, label, immersive = false }) => ({
    id,
    label: label || id,
    immersive,
    spec: packNativeSpec(id),
  }));
  // The list goes both as text and as objects, made from the same array so that the two agree.
  void tell('setModes', {
    modesJson: JSON.stringify(modes),
    modes,
    activeId: currentFullModeId() || 'color',
  });
}

const isHidden = (selector: string) => flag(find(selector)?.hidden);

/**
 * The first reason that fits wins, so the order is part of the result: a closed screen is named
 * before its layers are looked at. A native mode that passes the tests is `painted`, another is
 * `web`.
 */
function judgeSurface(id: string, report: Report | null, isUnderSheet: boolean): string {
  const { nativeUi } = nativeModeSpec(id);
  if (!report) return nativeUi ? 'no-chrome' : 'web';
  const { n, on, text } = report;
  if (nativeUi) {
    if (!isScreenOpen()) return 'surface-web';
    if (isOverlayGone(report)) return 'overlay-gone';
    // The page may lie on top while a sheet is open, so that alone is no failure then.
    if (on('webAbove') && !isUnderSheet) return 'web-above';
    if (!isHidden('#panel-player') && !panelHas('lmr-native-sheet-host')) return 'web-stacked';
    // A report that names no mode is let through; only a different name counts as a miss.
    if (text('modeId') && text('modeId') !== id) return 'java-miss';
  }
  if (id === 'minimal' && !isHidden('#full-vinyl-stage') && !on('showing')) return 'web-vinyl';
  if (id === 'cloud' && n('fogShown') !== 1 && !on('glOn')) return 'surface-empty';
  return nativeUi ? 'painted' : 'web';
}

/**
 * Without an id it judges the current mode. With one, `want` and `live` may differ, and both are
 * recorded.
 */
export async function reportModeSurface(id = ''): Promise<void> {
  const live = currentFullModeId();
  const want = id || live;
  const { nativeUi, bg } = nativeModeSpec(want);
  const webOwner = window.LmrPlayerModeRegistry?.isImmersiveModeId(want) ? 'web-immersive' : 'web-shell';
  // Gathered before the screen is asked, so these facts show the page as it was at the call.
  const page = {
    want,
    live,
    owner: nativeUi && overlayCapable() ? `native-${bg}` : webOwner,
    nativeUi: flag(nativeUi),
    nativeOpen: flag(isScreenOpen()),
    overlayReady: flag(isScreenReady()),
    panelHidden: isHidden('#panel-player'),
    panelBg: playerPanel()?.className.replace(/\s+/g, ' ').slice(0, 80) ?? '',
    vinylHidden: isHidden('#full-vinyl-stage'),
    colorBgHidden: isHidden('#full-color-bg'),
    hostHidden: isHidden('#full-immersive-host'),
    hostParked: flag(find('#full-immersive-host.is-parked')),
  };
  const record = (reason: string, facts: object) =>
    probe('mode-sheet.surface', { ...page, ...facts, reason, key: `${want}:${reason}` });
  // The sheet in which the mode was picked may not have given the screen back yet.
  const isUnderSheet = env.nativeSuspendKeys.size > 0;
  try {
    const report = await nativeChromeState(bg === 'fog' || bg === 'gl' ? 'fog' : 'layout');
    const drawn = { javaMode: report?.text('modeId') ?? '', ...report?.numbers('fogShown glOn coverVis') };
    record(judgeSurface(want, report, isUnderSheet), { ...layerFacts(report), ...drawn });
  } catch (error) {
    // An error becomes a record of its own, with the page's facts, instead of reaching the caller.
    record('chrome-throw', { err: messageOf(error) });
  }
}
