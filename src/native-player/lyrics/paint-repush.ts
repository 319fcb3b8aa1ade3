/** Fills the screen's lyric box again when a cut has left it empty, and looks whether that helped. */
import { flag, probe } from '../../kernel/probe';
import { idOf, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../../player-shell/core/player-core';
import { nativePlayerCuesPayload } from '../screen/lyrics-payload';
import type { LyricReadBack } from './lyric-steps';
import { blankOtherCue, wantedTrack } from './wanted-work';

export type RepushResult = Partial<Omit<LyricReadBack, 'didAwait'>> &
  Partial<Record<'didRepush' | 'didAwait' | 'packLanded' | 'staleDrop', 0 | 1>> &
  Partial<{ packCueN: number; cuesJsonLen: number; shownCueTid: string }>;

declare global {
  interface Window {
    /** Which work's cues landed on the native player screen last. */
    LmrLyricPaintAfter?: { shownCueTid(): string; clearShownCueTid(): void };
  }
}

const MOST_PUSHES = 3;

let shownCueTid = '';

/** The work that sounds, or before the engine has told, the one that is wanted. */
export const screenId = (core: PlayerCore) => core._engineTrackId || core._loadWantId;

function sourceOf(core: PlayerCore, track: WorkTrack | null): WorkTrack | null {
  const id = screenId(core);
  const row = core._engineTrackId ? core._engineQueueTrack() : wantedTrack(core, track);
  return id && idOf(row) !== id ? { id } : row;
}

/** A table that holds the rows may need a frame to draw them. */
async function readBack(core: PlayerCore, rows: number): Promise<RepushResult> {
  const hasLanded = ({ javaCueN, pushCueN, afterBoxN }: LyricReadBack) =>
    javaCueN < 0 ? pushCueN === rows : javaCueN >= rows && afterBoxN > 0;
  const { uiAfterPush } = window.LmrLyricRetry!;
  let seen = await uiAfterPush(core);
  if (!hasLanded(seen) && (seen.javaCueN < 0 || seen.javaCueN >= rows)) {
    await new Promise(requestAnimationFrame);
    seen = await uiAfterPush(core);
  }
  return { ...seen, packLanded: flag(rows > 0 && hasLanded(seen)) };
}

async function repush(core: PlayerCore, source: WorkTrack): Promise<RepushResult> {
  const id = idOf(source);
  const isStale = () => ![id, ''].includes(screenId(core));
  const engineId = core._engineTrackId || core._nativeTrackId || idOf(core.track);
  if (engineId && engineId !== id) await blankOtherCue(core, engineId, id);

  let result: RepushResult = { didAwait: 1 };
  for (let pushes = 0; pushes < MOST_PUSHES && !isStale(); pushes++) {
    const lyricsPack = nativePlayerCuesPayload(source);
    const packCueN = lyricsPack.cues.length;
    if (!packCueN) await window.LmrCutAlign?.flushAfterAlign(core);
    else await window.LumoraNativeApp!.updateNativePlayerUi(source, { forceRepush: true, lyricsPack });
    if (isStale()) break;
    result = {
      ...(await readBack(core, packCueN)),
      didRepush: 1,
      packCueN,
      cuesJsonLen: lyricsPack.cuesJson.length,
    };
    if (!packCueN || result.packLanded || (!pushes && result.afterNatEmpty === 0)) break;
  }
  if (isStale()) return { ...result, staleDrop: 1, packLanded: 0 };
  if (result.packLanded) result.shownCueTid = shownCueTid = id;
  return result;
}

/** Nothing is sent or read during a cut: the engine needs the bridge then. */
export async function runPaintEmpty(core: PlayerCore, track: WorkTrack | null): Promise<RepushResult> {
  const source = sourceOf(core, track);
  if (core._cutPending || !source) return {};
  try {
    return await repush(core, source);
  } catch {
    probe('native-play.cut', { reason: 'repush-fail', persist: true, key: 'repush-fail' });
    return { didRepush: 1 };
  }
}

export function installPaintRepush(): void {
  window.LmrLyricPaintAfter = {
    shownCueTid: () => shownCueTid,
    clearShownCueTid() {
      shownCueTid = '';
    },
  };
}
