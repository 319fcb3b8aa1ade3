import { nativePlugin } from '../../kernel/native-bridge';
import { idOf, WORTH_SEEKING_S, type WorkId, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../../player-shell/core/player-core';
import { warm } from './lyric-fill';
import { noteLyricsRead } from './lyric-traces';

/** What the native player screen shows after a push of lyrics: 1 and 0 for yes and no, -1 for unknown. */
export interface LyricReadBack {
  afterNatEmpty: number;
  pushCueN: number;
  afterBoxN: number;
  afterNatCue0: string;
  natFirstText: string;
  natActiveText: string;
  didAwait: 1;
  javaCueN: number;
  engTid: string;
}

/** Small steps around the lyrics of a work that begins to play. */
export interface LyricSteps {
  warm(track: WorkTrack): Promise<boolean>;
  /** Whether the engine in use is on this work. */
  progressOnWant(core: PlayerCore | null, workId: WorkId): Promise<boolean>;
  /**
   * Goes to the position where the user left the work, if the engine is there already, and answers what
   * `after` does. For other pages: the app's own starts know their place before they load.
   */
  seekProgress(
    core: PlayerCore | null,
    seconds: number,
    workId: WorkId,
    after?: () => unknown,
  ): Promise<unknown>;
  uiAfterPush(core: PlayerCore): Promise<LyricReadBack>;
}

declare global {
  interface Window {
    LmrLyricRetry?: LyricSteps;
  }
}

const progressOnWant: LyricSteps['progressOnWant'] = async (core, workId) => {
  if (!core || !workId) return false;
  if (!core._usingNative) return idOf(core.track) === String(workId);
  const state = await core
    ._nativePlug()
    ?.getState?.()
    .catch(() => null);
  return String(state?.trackId ?? '') === String(workId);
};

async function uiAfterPush(core: PlayerCore): Promise<LyricReadBack> {
  const unread: LyricReadBack = {
    afterNatEmpty: -1,
    pushCueN: -1,
    afterBoxN: -1,
    afterNatCue0: '',
    natFirstText: '',
    natActiveText: '',
    didAwait: 1,
    javaCueN: -1,
    engTid: '',
  };
  const engine = await core
    ._nativePlug()
    ?.getState?.()
    .catch(() => null);
  if (!engine) return unread;
  const read = { ...unread, pushCueN: Number(engine.lyricsCount) || 0, engTid: String(engine.trackId ?? '') };
  const lyrics = await nativePlugin('LumoraPlayerUi', 'getLyricsState')
    ?.getLyricsState()
    .catch(() => null);
  if (!lyrics) return read;
  const natFirstText = String(lyrics['firstText'] ?? '');
  const natActiveText = String(lyrics['activeText'] ?? '');
  const javaCueN = Number(lyrics['count'] ?? -1);
  const drawn = Number(lyrics['drawn'] ?? -1);
  const drawnRows = { firstText: natFirstText, activeText: natActiveText, count: javaCueN, drawn };
  noteLyricsRead(read.engTid, core.track?.title ?? '', String(lyrics['firstBodyText'] ?? ''), drawnRows);
  return {
    ...read,
    javaCueN,
    afterNatEmpty: javaCueN < 0 ? -1 : javaCueN ? 0 : 1,
    afterBoxN: drawn < 0 ? -1 : drawn ? 1 : 0,
    natFirstText,
    natActiveText,
    afterNatCue0: (natActiveText || natFirstText).slice(0, 12),
  };
}

export function installLyricSteps(): void {
  window.LmrLyricRetry = {
    warm,
    progressOnWant,
    uiAfterPush,
    async seekProgress(core, seconds, workId, after = () => true) {
      // Recordings of the work have the same id, but a time of their own.
      const worth = seconds > WORTH_SEEKING_S && core?.playbackSource === 'work';
      if (worth && (await progressOnWant(core, workId))) core.seek(seconds);
      return after();
    },
  };
}
