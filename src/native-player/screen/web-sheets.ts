/** Raises one of the page's sheets over the screen, and gives the screen back when it has closed. */

import { isMember } from '../../kernel/account';
import { isScreenOpen, isScreenReady, playerPhases } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { currentCore } from '../../player-shell/core/current-core';
import { moveWeb } from './gl-background';
import { syncNativePlayerUiForMode } from './open-enter';
import { repeatHeldToast } from './page-toasts';
import {
  afterFrame,
  currentFullModeId,
  find,
  fullPlayerApi,
  layerFacts,
  nativeChromeState,
  nativeUsesFog,
  playerPanel,
  styleOf,
} from './screen-reads';
import { env } from './screen-state';
import { nativeHomeHidden, nativeWebSheetKind, panelSheetDiag, sheetAccept } from './sheet-kinds';
import { currentPlayerTrack } from './track-snapshot';
import { clearSheetMarks, hidePanel, setNativePlayerUiSuspended } from './web-host';

/** A sheet is given up after so many frames, but on a fast display not before the slowest has begun to slide. */
const LOOKS = 11;
const LEAST_WAIT_MS = 250;
const MOST_TAPS = 8;

/** Sheets that were asked for and don't show yet. */
let awaited = 0;
let raises = 0;
/** An opener is running. The layer that it opens asks for room, too. */
let isOpening = false;

export function openNativeWebSheet(open: () => void, kind = 'sheet'): void {
  if (!isScreenOpen() || isOpening) return open();
  const page = fullPlayerApi();
  const host = find('#full-immersive-host');
  if (host && !nativeUsesFog()) {
    host.classList.add('is-parked');
    host.hidden = true;
    document.body.classList.remove('lmr-native-immersive-bg');
  }
  if (kind !== 'queue') page?.hidePlaylistNow();
  if (kind !== 'share') page?.hideShareNow();
  if (kind !== 'study' && kind !== 'follow-rec') page?.hideStudyNow();
  window.LmrStateWrite!.reveal(playerPanel());
  playerPanel()?.classList.add('lmr-native-sheet-host');
  if (kind === 'search') document.documentElement.classList.add('lmr-native-search-open');
  void raiseNativeWebSheetWhenReady(kind);
  isOpening = true;
  try {
    open();
  } catch (error) {
    probe('native-sheet.open', {
      reason: 'throw',
      kind,
      msg: messageOf(error),
      vis: 0,
      key: `${kind}-throw`,
    });
  } finally {
    isOpening = false;
  }
}

export async function raiseNativeWebSheetWhenReady(kind: string): Promise<void> {
  document.documentElement.classList.add('lmr-native-sheet-open');
  const since = Date.now();
  const isReady = () => nativeWebSheetKind() !== '' && nativeHomeHidden();
  let looks = 0;
  awaited++;
  raises++;
  do await afterFrame(env);
  while (isScreenOpen() && !isReady() && (++looks < LOOKS || Date.now() - since < LEAST_WAIT_MS));
  awaited--;
  if (!isScreenOpen()) return;
  if (!nativeWebSheetKind()) {
    reportMissing(kind);
    return releaseNativePlayerSheet();
  }
  setNativePlayerUiSuspended(true, 'sheet');
  if (!kind.startsWith('sleep')) void moveWeb('revealWeb');
  await afterFrame(env, 3);
  env.checks?.settleNativeSheetAccept(kind);
}

function reportMissing(kind: string): void {
  probe('native-sheet.open', {
    reason: 'sheet-missing',
    kind,
    sheetKind: kind,
    key: kind,
    vis: 0,
    z: 0,
    playerZ: 0,
    hasModal: flag(find('#add-playlist-modal')),
    modalHid: flag(find('#add-playlist-modal')?.hidden),
    hasList: flag(find('#add-playlist-list')),
    hasLib: flag(window.LumoraLibrary),
    hasTrack: flag(currentPlayerTrack()?.id),
    loggedIn: flag(isMember()),
    loginShow: flag(find('#loginModal.show')),
    hasAddFn: flag(window.LmrContentApp),
  });
}

/** Nothing happens while a sheet is about to show, nor without `force` while one does. */
export function releaseNativePlayerSheet(force = false): void {
  if (!isScreenOpen()) return clearSheetMarks();
  const liveKind = nativeWebSheetKind();
  const wall = Date.now();
  const record = (name: string, reason: string, via: string, key: string) =>
    sheetAccept(env, name, { reason, via, force: flag(force), liveKind, wall, key: `${key}:${wall}` });
  if (force) record('native-sheet.release', 'ok', 'release-force', 'rel-force');
  else if (liveKind === 'queue') {
    for (const name of ['follow-read.sheet', 'native-sheet.release'])
      record(name, 'still-open', 'release-early', 'rel-skip');
  } else if (liveKind) record('native-sheet.release', 'other-sheet', 'release-keep', 'rel-keep');
  if (!awaited && (force || !liveKind)) void giveScreenBack();
}

/** In a task of its own: whoever closes a sheet hides it first. */
export function scheduleReleaseNativePlayerSheet(force = false): void {
  const before = raises;
  // Force is meant for the sheet that has closed, not for a question that follows it.
  if (isScreenOpen()) setTimeout(() => releaseNativePlayerSheet(force && raises === before));
}

async function giveScreenBack(): Promise<void> {
  clearSheetMarks();
  hidePanel();
  for (const key of ['sheet', 'tingdan']) setNativePlayerUiSuspended(false, key);
  repeatHeldToast();
  await moveWeb('concealWeb');
  if (!isScreenOpen()) return;
  const id = currentFullModeId();
  if (!(await syncNativePlayerUiForMode(id))) {
    // The screen didn't come back: the web player must dress itself for the mode.
    if (playerPhases().screen === 'refused') void fullPlayerApi()?.setMode(id, true, true);
    return;
  }
  env.checks?.settleNativeSheetReleaseAccept();
  env.checks?.settleNativeBgApplyAccept();
  env.checks?.settleNativeChromeMinimalAccept();
  env.checks?.settleNativeFogAfterSheetAccept();
  if (currentCore()?._lyricFlushPending) window.LmrCutAlign?.flushAfterAlign().catch(() => {});
}

/** A tap that reaches the page through the screen means that the layers are in the wrong order. */
export function bindNativeSheetHitProbe(): void {
  let n = 0;
  async function note({ clientX, clientY, isTrusted }: MouseEvent): Promise<void> {
    const isCovered = isScreenReady() && !env.nativeSuspendKeys.size;
    if (!isTrusted || !isCovered || n >= MOST_TAPS || nativeWebSheetKind()) return;
    const top = document.elementFromPoint(clientX, clientY);
    const tap = {
      ...panelSheetDiag(env),
      topTag: top?.tagName ?? '',
      topId: top?.id ?? '',
      topCls: top?.getAttribute('class')?.slice(0, 80) ?? '',
      n: ++n,
      panelPe: styleOf('#panel-player', 'pointer-events'),
    };
    const report = await nativeChromeState().catch(() => null);
    sheetAccept(env, 'native-sheet.hit', { reason: 'hit', ...tap, ...layerFacts(report) });
  }
  document.addEventListener('click', note, true);
}
