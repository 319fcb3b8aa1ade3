/** Opens the screen: first with little, so that it rises at once, then with the rest. */
import type { Loose } from '../../kernel/native-bridge';
import { pause } from '../../kernel/pause';
import { isScreenOpen } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import { within } from '../../kernel/request/within';
import type { WorkTrack } from '../../kernel/work';
import { settleModeSurfaceAccept } from '../accept/mode-surface';
import { pushNativeActionChrome, pushNativeSleep } from './action-chrome';
import { closeSettled, leaveNativeSurface, sendClose } from './close';
import { continueOpen } from './enter-background';
import { FIRST_CUES, nativePlayerCuesPayload } from './lyrics-payload';
import { ensureNativePlayerLyrics } from './lyrics-settle';
import { overlayCapable, pushNativePlayerModes } from './mode-table';
import { call, currentFullModeId, nativeModeSpec, offers, PATIENCE_MS } from './screen-reads';
import { env, openingSignal, setScreenPhase } from './screen-state';
import {
  nativePlayerUiFields,
  pushNativeLoop,
  pushNativePlayerQueue,
  pushNativePlayerUi,
} from './track-push';
import { currentPlayerTrack, isNamed, nativeQueueSnapshot } from './track-snapshot';
import { markSheetOut, setFullPlayerOpenClass, setNativePlayerUiHostClass } from './web-host';

declare global {
  interface Window {
    /** The shell's own timings of its last opening. */
    __lmrOpenJava?: Loose;
  }
}

/** Older shells don't tell when they have slid in. */
const SHEET_IN_MS = 280;

/** False at once when the screen closes: the next opening must not wait for a call that hangs. */
function untilClosed(step: Promise<boolean>): Promise<boolean> {
  const signal = openingSignal();
  return new Promise(resolve => {
    const giveUp = () => resolve(false);
    signal.addEventListener('abort', giveUp);
    step.then(resolve, giveUp).finally(() => signal.removeEventListener('abort', giveUp));
  });
}

function refuse(reason: string, id: string, key = 'handoff'): false {
  probe('native-ui.handoff', { reason, id, key });
  return false;
}

/** Whether the present opening has come to something. */
let opened = Promise.resolve(false);

export async function openNativePlayerUi(track: WorkTrack | null): Promise<boolean> {
  if (!offers('open')) return refuse('no-open-fn', currentFullModeId());
  if (!isNamed(track)) return refuse('no-track', currentFullModeId(), 'no-track');
  if (!isScreenOpen()) opened = untilClosed(open(track));
  return opened;
}

async function open(given: WorkTrack): Promise<boolean> {
  setScreenPhase('rising');
  const signal = openingSignal();
  const stands = () => !signal.aborted;
  const id = currentFullModeId();
  env.nativePerfOpenAt = Date.now();
  markSheetOut(false);
  const sheetIn = new Promise<void>(resolve => {
    env.onSheetIn = resolve;
  });
  try {
    await closeSettled();
    if (!stands()) return refuse('closed-during-open', id);
    const fields = nativePlayerUiFields(currentPlayerTrack() ?? given, { lite: true });
    if (claimMiniTap()) fields.miniExpand = true;
    const opening = call('open', fields);
    const closeLate = () => stands() || isScreenOpen() || void sendClose(false);
    // A shell that is slow may show it after the page has closed it or given it up.
    opening.then(closeLate, closeLate);
    const timings = await within(PATIENCE_MS, opening);
    if (!stands()) return refuse('closed-during-open', id);
    setScreenPhase('open');
    window.__lmrOpenJava = timings ?? window.__lmrOpenJava;
    const openMs = Date.now() - env.nativePerfOpenAt;
    probe('native-ui.handoff', { reason: 'opened', id, key: 'handoff', openMs });
    const nCue = fields.cues.length;
    const cues = { lite: 1, nCue, timed: flag(fields.timed), openMs, key: `open-${fields.trackId}` };
    probe('play.open.cues', { via: 'overlay', reason: nCue ? 'ok' : 'empty', ...cues });
    furnish();
    const waiting = nCue ? Promise.resolve() : Promise.race([sheetIn, pause(SHEET_IN_MS)]);
    waiting.then(() => (stands() ? pushWholeLyrics(given, stands) : undefined)).catch(() => {});
    return true;
  } catch {
    // It may have come up all the same, or do so later.
    if (stands()) void leaveNativeSurface();
    return refuse('open-failed', id);
  }
}

/** A tap on the mini player is announced to the shell once. */
function claimMiniTap(): boolean {
  const tap = window.__lmrMiniExpandPending;
  if (tap?.reason !== 'click' || tap['nativeExpandSent']) return false;
  tap['nativeExpandSent'] = true;
  return true;
}

function furnish(): void {
  setNativePlayerUiHostClass(true);
  setFullPlayerOpenClass(true);
  void pushNativePlayerQueue().then(() => env.checks?.settleNativeQueueAccept(nativeQueueSnapshot()));
  pushNativePlayerModes();
  pushNativeLoop();
  pushNativeSleep();
  void pushNativeActionChrome();
}

async function pushWholeLyrics(given: WorkTrack, stands: () => boolean): Promise<void> {
  const track = currentPlayerTrack() ?? given;
  const lyricsPack = nativePlayerCuesPayload(track, FIRST_CUES);
  if (lyricsPack.cues.length) {
    await pushNativePlayerUi(track, { lyricsPack });
    if (lyricsPack.full || !stands()) return;
    if (track === currentPlayerTrack()) void pushNativePlayerUi(track);
  }
  await ensureNativePlayerLyrics(track, 'open');
}

/** False when the screen isn't to be had: the web player is then the one to draw. */
export async function enterNativeSurface(modeId = ''): Promise<boolean> {
  const id = modeId || currentFullModeId();
  const track = currentPlayerTrack();
  if (!nativeModeSpec(id).nativeUi) return refuse('not-native', id, 'not-native');
  if (!overlayCapable()) return refuse('no-plugin', id, 'no-plugin');
  if (!track) return refuse('no-track', id, 'no-track');

  const began = Date.now();
  if (!(await openNativePlayerUi(track)) || !isScreenOpen()) return refuse('open-failed', id);
  const signal = openingSignal();
  const shown = Date.now();
  if (!(await untilClosed(continueOpen(id, track)))) {
    if (!signal.aborted) void leaveNativeSurface();
    return refuse('open-failed', id);
  }
  const times = { openPlugMs: shown - began, afterMs: Date.now() - shown };
  window.__lmrOpenSplit = { ...times, ...(window.__lmrOpenJava as object), ...window.__lmrOpenAfter };
  return true;
}

export async function syncNativePlayerUiForMode(id = ''): Promise<boolean> {
  if (nativeModeSpec(id).nativeUi && overlayCapable()) return enterNativeSurface(id);
  await leaveNativeSurface();
  await settleModeSurfaceAccept(id);
  return false;
}
