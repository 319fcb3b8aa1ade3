/** What each key of the screen does in the app. */
import { flag, probe } from '../../kernel/probe';
import { currentCore } from '../../player-shell/core/current-core';
import type { PageApi } from '../../player-shell/full/page-api';
import { sleepTimerApi } from './action-chrome';
import { find, fullPlayerApi } from './screen-reads';
import { env } from './screen-state';
import { sheetAccept } from './sheet-kinds';
import { currentShareUrl } from './track-snapshot';
import { toggleNativeFx } from './visual-effects';
import { nativeToast } from './web-host';
import { openNativeWebSheet, raiseNativeWebSheetWhenReady, releaseNativePlayerSheet } from './web-sheets';

/**
 * Looked up at each use, so the keys also work when the hub is set after this module has loaded;
 * until then they do nothing.
 */
const hub = () => window.LmrContentApp;

/** Kind → what opens the sheet of that kind. */
const SHEETS = new Map<string, (page: PageApi) => void>([
  ['queue', page => page.openPlaylist()],
  ['search', page => page.openSearch()],
  ['comments', page => page.openComments()],
  ['mode', page => page.openModeSheet()],
  ['share', page => page.openShare()],
  ['study', page => page.openStudy()],
  ['sleep', () => sleepTimerApi()?.show()],
  ['tingdan', addToTingdan],
]);

/**
 * These kinds run directly, without `openNativeWebSheet` around them. `plugin` is here although it
 * shows a layer of the page, since it raises and releases the sheet itself.
 */
const STEPS = new Map<string, (page: PageApi) => unknown>([
  ['play', page => page.toggleWorkPlay()],
  ['lyricPrev', page => stepLine(page, -1)],
  ['lyricNext', page => stepLine(page, 1)],
  ['followOff', page => page.exitFollowRead()],
  ['myRead', page => page.toggleMyRead()],
  ['favorite', () => hub()?.toggleFavorite()],
  ['download', () => hub()?.downloadCurrent()],
  ['effect', () => toggleNativeFx('effect')],
  ['audio', () => toggleNativeFx('audio')],
  ['plugin', openPluginSelector],
  ['shareCopy', copyLink],
  ['shareSystem', () => window.LumoraNativeApp!.shareToWeChat(currentShareUrl())],
]);

/**
 * The like button is asked first, so a like it handles needs no full player page. For the rest a
 * missing page ends in a probe, then sheets go before steps; a kind in neither map does nothing.
 */
export function handleNativePlayerAction({ kind = '' }: { kind?: string }): void {
  if (window.LmrWorkLikeBtn?.nativeKind(kind)) return;
  const page = fullPlayerApi();
  const sheet = SHEETS.get(kind);
  if (!page) probe('native-action.pick', { kind, reason: 'no-handler', key: `${kind}-miss` });
  else if (sheet) openNativeWebSheet(() => sheet(page), kind);
  else STEPS.get(kind)?.(page);
}

/** The screen moves its words by the engine's clock, which the page may not have read for a line or two. */
async function stepLine(page: PageApi, delta: number): Promise<void> {
  // The reading must finish before the step: `seekLyric` would otherwise count from an old line,
  // and "next" could land on the line already sounding.
  await currentCore()?.engine.readClock();
  page.seekLyric(delta);
}

function addToTingdan(): void {
  const facts = { hasLib: flag(window.LumoraLibrary), hasAddFn: flag(hub()) };
  sheetAccept(env, 'native-sheet.tap', { reason: 'tingdan-tap', ...facts });
  hub()?.addCurrentToPlaylist();
}

async function copyLink(): Promise<void> {
  const url = currentShareUrl();
  if (!url) return nativeToast('暂无作品');
  // When the copy doesn't succeed, the toast shows the link itself, so the user still gets to see
  // it.
  nativeToast((await window.LumoraNativeApp!.copyText(url)) ? '链接已复制' : url);
}

/** The selector tells nobody when it closes, so its mask is watched. */
function openPluginSelector(): void {
  const button = find('#divine-plugin-selector-btn');
  if (!button) return probe('native-fx.toggle', { kind: 'plugin', reason: 'no-handler', key: 'plugin' });
  // The click comes first, so that the selector is already opening when the sheet is asked to rise
  // for it.
  button.click();
  void raiseNativeWebSheetWhenReady('plugin');
  const mask = find('#divine-plugin-selector-mask');
  // Without a mask there is nothing to observe, so no release follows from here.
  if (!mask) return;
  const watch = new MutationObserver(() => {
    // Other style changes, such as a fade, also fire the observer and are passed over; `display:
    // none` alone counts as closed. Disconnecting before the release makes it happen once per
    // opening.
    if (mask.style.display !== 'none') return;
    watch.disconnect();
    releaseNativePlayerSheet();
  });
  // Naming `style` in the filter is enough to observe attributes; changes to the mask's children
  // or other attributes don't wake the watcher.
  watch.observe(mask, { attributeFilter: ['style'] });
}
