import { probe } from '../../kernel/probe';
import { hasText, idOf, sameWork, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../../player-shell/core/player-core';

/** The native screen's own state of its lyrics, as far as it matters here. */
export interface NativeLyricEnv {
  lyricsFetchId?: string;
  lyricsFetchWait?: boolean;
  pinHeldGifVisual?(track: WorkTrack): void;
  currentPlayerTrack?(): WorkTrack | null;
}

const EMPTY_PACK = { timed: false, cues: [], cuesJson: '[]', hasPinyin: false, hasTrans: false };
const RETRY_MS = 80;
const RETRIES = 24;

/** Whether the user has asked for another work since. */
export function wantsOther(core: PlayerCore | null, id: string): boolean {
  return Boolean(core?._loadWantId) && core!._loadWantId !== id;
}

/** Brings the track's texts to the native player screen, as long as the player wants this track. */
export function flushLyrics(core: PlayerCore, track: WorkTrack): void {
  const wanted = core._loadWantId ? { id: core._loadWantId } : core.track;
  if (!sameWork(wanted, track)) return;
  if (core._cutPending) core.oweLyrics();
  window.LmrCutAlign?.flushAfterAlign(core)?.catch(() => {});
  if (!track._lmrLyricsHead && track.yuanwen?.trim()) window.LmrLyricSplitMiss?.repush(track);
}

/** The record that the lyrics follow: that of the wanted work, also before its row is known. */
export function wantedTrack(core: PlayerCore, track: WorkTrack | null): WorkTrack | null {
  const want = core._loadWantId;
  if (!want) return track;
  const queued = core.queue.find(row => idOf(row) === want);
  return queued ?? (idOf(track) === want ? track : { id: want });
}

/** Empties the native screen's lyrics for the wanted work, once per switch. */
export async function clearSlot(core: PlayerCore, wantId: string): Promise<void> {
  const found = wantedTrack(core, core.track);
  const track = wantId && idOf(found) !== wantId ? { id: wantId } : found;
  window.LmrLyricPaintAfter?.clearShownCueTid();
  const app = window.LumoraNativeApp;
  if (!app?.updateNativePlayerUi || !track) return;
  if (wantId && !core.oncePerSwitch('_slotClearedFor', wantId)) return;

  const title = track.title?.trim() ?? '';
  if (!title && wantId && core.oncePerSwitch('_clearNoTitleNoted', wantId)) {
    probe('native-play.cut', { reason: 'clear-no-title', cutP: 1, key: `clear-no-title:${wantId}` });
  }
  const pack = hasText(track) ? {} : { lyricsPack: EMPTY_PACK };
  try {
    await app.updateNativePlayerUi(track, { forceRepush: true, ...pack });
  } catch {
    // The text itself follows by another way.
  }
}

/**
 * Takes the cues of another work off the native screen. False when there is nothing to take off;
 * `paint` then fills the slot again, outside a switch.
 */
export async function blankOtherCue(
  core: PlayerCore,
  engineId: string,
  nextId: string,
  paint?: ((core: PlayerCore, track: WorkTrack | null) => unknown) | null,
): Promise<unknown> {
  if (!nextId || window.LmrLyricPaintAfter?.shownCueTid() === nextId) return false;
  if (engineId !== nextId) await clearSlot(core, nextId);
  if (core._cutPending) {
    core.oweLyrics();
    return true;
  }
  if (wantsOther(core, nextId) || !paint) return true;
  return paint(core, wantedTrack(core, core.track));
}

/** True when the texts that arrived are for a work that nobody wants any more. */
export function dropStaleFetch(
  core: PlayerCore | null,
  env: NativeLyricEnv,
  track: WorkTrack,
  wantId: string,
): boolean {
  if (env.lyricsFetchId === wantId) env.lyricsFetchWait = false;
  env.pinHeldGifVisual?.(track);
  if (!core || !wantId || !wantsOther(core, wantId)) return false;
  const engine = idOf(env.currentPlayerTrack?.());
  probe('native-play.cut', {
    reason: 'stale-drop',
    persist: false,
    key: 'stale-drop',
    want: wantId,
    engine,
    screen: core._loadWantId,
    shownCueTid: engine && (window.LmrLyricPaintAfter?.shownCueTid() ?? ''),
  });
  flushWhenQueued(core, wantId);
  return true;
}

/** The user may come back to the work; its row may stand in the queue only a moment later. */
function flushWhenQueued(core: PlayerCore, id: string): void {
  let tries = 0;
  const timer = setInterval(() => {
    const row = core.queue.find(track => idOf(track) === id);
    if (row) flushLyrics(core, row);
    if (row || ++tries >= RETRIES) clearInterval(timer);
  }, RETRY_MS);
}
