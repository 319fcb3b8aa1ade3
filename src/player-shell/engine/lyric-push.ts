import { probe } from '../../kernel/probe';
import { hasText, idOf, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../core/player-core';
import type { PhoneEngine } from './phone-engine';

const SPACING_MS = 300;
const LOOK_AFTER_MS = 250;
const RETRY_MS = 80;
const BODY_RETRY_MS = 400;
/** Attempts that nobody asked for, by work. */
const MOST_RETRIES = 10;

/** Brings the lyrics of the sounding work to the native player screen. */
interface CutAlign {
  /** True: the whole text went out. False: nothing to push, or it stays owed for now. */
  flushAfterAlign(core?: PlayerCore): Promise<boolean>;
}

declare global {
  interface Window {
    LmrCutAlign?: CutAlign;
  }
}

/**
 * The lyrics on the phone's own player screen belong to the work that the engine sounds, or to the wanted one
 * while it rests on another. A push costs the bridge tens of milliseconds, so during a switch only their
 * beginning goes out.
 */
export class LyricPush {
  private workId = '';
  private retries = 0;
  private timer = 0;
  private pushedAt = 0;
  private missTold = false;
  private headPushedFor = '';

  constructor(private readonly core: PlayerCore) {}

  async flush(): Promise<boolean> {
    const { core } = this;
    const update = window.LumoraNativeApp?.updateNativePlayerUi;
    const source = core.engine.soundingTrack();
    const id = idOf(source);
    if (!update || !id) return false;
    if (id !== this.workId) this.begin(id);

    core._lyricFlushPending = 1;
    if (core._cutPending) {
      this.pushHead(id);
      return false;
    }
    this.headPushedFor = '';
    if (!hasLyrics(source)) return this.later(BODY_RETRY_MS);
    const rest = this.pushedAt + SPACING_MS - Date.now();
    if (rest > 0) return this.later(rest, 0);

    const token = core._loadToken;
    const current = () =>
      core._loadToken === token && !core._cutPending && idOf(core.engine.soundingTrack()) === id;
    this.pushedAt = Date.now();
    try {
      await update(source, { forceRepush: true });
    } catch {
      return current() ? this.later(RETRY_MS) : false;
    }
    if (!current()) return false;
    core._lyricFlushPending = 0;
    if (window.LumoraNativeApp?.isNativePlayerUiOpen() !== false) {
      setTimeout(() => current() && this.look(id, source, current), LOOK_AFTER_MS);
    }
    return true;
  }

  private begin(id: string): void {
    clearTimeout(this.timer);
    Object.assign(this, { workId: id, retries: 0, timer: 0, pushedAt: 0, missTold: false });
  }

  /** Tries again by itself, but not for ever. */
  private later(ms: number, counts = 1): false {
    if (this.timer || this.retries >= MOST_RETRIES) return false;
    this.retries += counts;
    this.timer = window.setTimeout(() => {
      this.timer = 0;
      if (this.core._lyricFlushPending) void this.flush();
    }, ms);
    return false;
  }

  private pushHead(id: string): void {
    const { track } = this.core;
    if (this.headPushedFor === id || idOf(track) !== id || !hasLyrics(track)) return;
    this.headPushedFor = id;
    const pushing = window.LumoraNativeApp?.updateNativePlayerUi(track, { cutHead: true, lite: true });
    Promise.resolve(pushing).catch(() => {});
  }

  /** Whether the screen shows them. A screen that can't tell is left alone. */
  private async look(want: string, source: WorkTrack, current: () => boolean): Promise<void> {
    const seen = await window.LmrLyricRetry?.uiAfterPush(this.core);
    const cues = window.LmrLyricsPanel?.cuesFromTrack(source, 0)?.cues.length ?? 0;
    if (!seen || !current() || !cues || seen.engTid !== want) return;
    const missing = seen.afterNatEmpty === 1 || seen.afterBoxN === 0;
    if (!missing) return;
    if (!this.missTold) {
      probe('native-play.cut', {
        reason: 'flush-nat-miss',
        persist: true,
        want,
        packCueN: cues,
        afterNatEmpty: seen.afterNatEmpty,
        afterNatCue0: seen.afterNatCue0.slice(0, 12),
        key: `flush-miss:${want}`,
      });
    }
    this.missTold = true;
    this.core._lyricFlushPending = 1;
    this.later(RETRY_MS);
  }
}

function hasLyrics(track: WorkTrack | null): track is WorkTrack {
  if (!track) return false;
  return hasText(track) || Boolean(window.LmrLyricsPanel?.cuesFromTrack(track, 0)?.cues.length);
}

export function installCutAlign(engine: () => PhoneEngine | null): void {
  const align: CutAlign = { flushAfterAlign: async () => engine()?.lyrics.flush() ?? false };
  window.LmrCutAlign = align;
  window.LmrPlayerWebDoor!.register('web.cutAlign', align);
}
