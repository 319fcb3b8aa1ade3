import type { EngineTrack } from '../../../src/kernel/native-bridge';
import { standIn } from '../addresses';
import { pageAddress } from '../data-folder';
import type { Natives } from '../natives';

const ANSWERED_BADLY = 2004;
const NO_CONNECTION = 2001;
const NOT_SOUND = 3003;

export interface ItemFailure {
  errorCode: number;
  message: string;
  cause: string;
  http: number;
}

export interface ItemEvents {
  playing(item: Item): void;
  ended(item: Item): void;
  failed(item: Item, failure: ItemFailure): void;
}

/** One track in the engine with a player of its own, so that a switch to it is heard at once. */
export class Item {
  readonly audio: HTMLAudioElement;
  http = 0;
  private loading: Promise<void> | null = null;
  private isUnreachable = false;
  private isThrough = false;

  constructor(
    private readonly natives: Natives,
    readonly track: EngineTrack,
    private readonly events: ItemEvents,
  ) {
    this.audio = natives.newAudio();
    this.audio.preload = 'auto';
    this.audio.addEventListener('playing', () => {
      this.isThrough = false;
      events.playing(this);
    });
    this.audio.addEventListener('ended', () => {
      this.isThrough = true;
      events.ended(this);
    });
    this.audio.addEventListener('error', () => this.audio.getAttribute('src') && this.explain());
  }

  get id(): string {
    return this.track.trackId;
  }

  get ready(): boolean {
    return this.audio.readyState >= this.audio.HAVE_FUTURE_DATA;
  }

  get sounding(): boolean {
    return !this.audio.paused && !this.audio.ended && this.ready;
  }

  /** An audio element says so before its event has let the engine go on. */
  get ended(): boolean {
    return this.isThrough && this.audio.ended;
  }

  /** Only who prepares the track again gets another try. */
  get broken(): boolean {
    return this.isUnreachable || this.audio.error !== null;
  }

  get buffered(): number {
    const ranges = this.audio.buffered;
    return ranges.length ? ranges.end(ranges.length - 1) : 0;
  }

  load(): Promise<void> {
    if (this.audio.error) this.loading = null;
    this.loading ??= reachable(this.track.url).then(url => {
      this.isUnreachable = !url;
      if (url) this.audio.src = url;
      else this.events.failed(this, failure(NOT_SOUND, `No engine address: ${this.track.url}`));
    });
    return this.loading;
  }

  async whenReady(): Promise<void> {
    await this.load();
    if (this.ready) return;
    if (!this.audio.getAttribute('src')) throw new Error('Source error');
    await new Promise<void>((resolve, reject) => {
      this.audio.addEventListener('canplay', () => resolve(), { once: true });
      this.audio.addEventListener('error', () => reject(new Error('Source error')), { once: true });
    });
  }

  /** False: refused. Whoever has been paused or left while it loaded stays silent. */
  async play(isWanted: () => boolean): Promise<boolean> {
    await this.load();
    if (!isWanted()) return true;
    try {
      await this.audio.play();
      return true;
    } catch (error) {
      // A pause or a switch while it loads is no refusal; the browser's own rule against sound is.
      return (error as Error).name === 'AbortError';
    }
  }

  release(): void {
    this.audio.pause();
    this.audio.removeAttribute('src');
    this.audio.load();
  }

  /** An audio element doesn't tell why it failed; the engine of a phone does. */
  private async explain(): Promise<void> {
    const why = await this.natives
      .fetch(this.audio.src, { headers: { Range: 'bytes=0-1' } })
      .catch(() => null);
    this.http = why?.status ?? 0;
    if (!why) this.events.failed(this, failure(NO_CONNECTION, 'No connection'));
    else if (!why.ok)
      this.events.failed(this, failure(ANSWERED_BADLY, `Response code: ${why.status}`, why.status));
    else this.events.failed(this, failure(NOT_SOUND, 'Not a sound file'));
  }
}

function failure(errorCode: number, cause: string, http = 0): ItemFailure {
  return { errorCode, message: 'Source error', cause, http };
}

/** The same refusals as on a phone: no plain http, no page memory, nothing from the page's own origin. */
async function reachable(url: string): Promise<string> {
  if (/^(file|content):/i.test(url)) return pageAddress(url);
  return /^https:\/\/(?!localhost\b)/i.test(url) ? standIn(url) : '';
}
