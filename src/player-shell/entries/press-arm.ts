import type { EngineState } from '../../kernel/native-bridge';
import { createPartRegistry, type PartRegistry } from '../../kernel/part-registry';
import { probe } from '../../kernel/probe';
import { withinOrNull } from '../../kernel/request/within';
import { idOf, type WorkTrack } from '../../kernel/work';
import { leftAt } from '../core/left-at';
import type { PlayerCore } from '../core/player-core';
import type { PhoneEngine } from '../engine/phone-engine';

/** How long a click waits for what its press is still doing. */
const PATIENCE_MS = 600;

export interface ArmOptions {
  /** 0: only sign the address. */
  armEngine?: 0 | 1 | boolean;
  /** 1: a finger is on the work, so its request doesn't queue. */
  press?: 0 | 1;
}

/** What was adopted when the engine was readied before the click. */
interface ArmedState {
  trackId: string;
  urlSame: 0 | 1;
  durValid: 0 | 1;
  at: number;
}

/** Takes an engine that was readied ahead into the player, without starting it. */
interface ArmSync {
  apply(core: PlayerCore, state: EngineState | null, track: WorkTrack, url: string): boolean;
}

declare module '../core/player-core' {
  interface PlayerCore {
    _armSyncMeta?: ArmedState;
  }
}

declare global {
  interface Window {
    /** Parts that ready a work while the finger is on it, "prefetch.…". */
    LmrPrefetchDoor?: PartRegistry;
    LmrPrefetchArmSync?: ArmSync;
  }
}

/**
 * Uses the moment between a finger touching a work and letting go: its address is signed and the
 * engine gets the work, so that the click only has to start it.
 */
export class PressArm {
  private readonly urls = new Map<string, string>();
  private readonly underWay = new Map<string, Promise<boolean>>();
  private newestPrepare = 0;

  constructor(private readonly engine: PhoneEngine) {}

  /** The last signed address of a work, empty for none. */
  urlOf(id: string): string {
    return this.urls.get(id) ?? '';
  }

  /** The address of a work has turned out to be of no use. */
  forget(track: WorkTrack): void {
    this.urls.delete(idOf(track));
  }

  /** Settles when no arming of the work is under way any more, or when that takes too long. */
  async settled(id: string): Promise<void> {
    await withinOrNull(PATIENCE_MS, this.underWay.get(id));
  }

  /** Readies a work. True: the engine has it. Never rejects. */
  start(track: WorkTrack | null, { armEngine = 1, press = 0 }: ArmOptions = {}): Promise<boolean> {
    const id = idOf(track);
    // A member's reading shares the id of its work, and would sound in its place.
    if (!track || !id || track.square_share_id) return Promise.resolve(false);
    if (!armEngine) return this.sign(track, press).then(() => false);
    const running = this.underWay.get(id);
    if (running) return running;
    if (this.engine.items.gotLately(id)) return Promise.resolve(true);
    const arming = this.arm(track, press).finally(() => this.underWay.delete(id));
    this.underWay.set(id, arming);
    return arming;
  }

  /** Where a work plays from: a copy on the phone, else an address that is signed for it. */
  async addressOf(track: WorkTrack, press: 0 | 1): Promise<string> {
    const signing = this.sign(track, press);
    return (await window.LumoraAudioCache?.resolveOfflineUrl(track)) || signing;
  }

  private async arm(track: WorkTrack, press: 0 | 1): Promise<boolean> {
    const url = await this.addressOf(track, press);
    return url !== '' && this.put(track, url);
  }

  private async sign(track: WorkTrack, press: 0 | 1): Promise<string> {
    const url = (await window.LumoraAudioAccess?.prefetchTrackUrl(track, { press })) ?? '';
    if (url) this.urls.set(idOf(track), url);
    else probe('play.prefetch.ready', { reason: 'sign-fail', trackId: idOf(track) });
    return url;
  }

  private async put(track: WorkTrack, url: string): Promise<boolean> {
    const { core, items } = this.engine;
    const id = idOf(track);
    // The page's own player gains nothing by an earlier load: the browser would fetch the sound twice.
    if (!this.engine.canUse(url) || !this.engine.mayPlay(track)) return false;
    const playing = idOf(core.track);
    if (playing === id && core._nativeTrackId === id) return true;
    const idle = !playing && !core._nativePlaying;
    try {
      return await (idle ? this.prepare(track, url) : items.add(track, url));
    } catch {
      probe('play.prefetch.ready', {
        reason: idle ? 'prepare-fail' : 'standby-fail',
        trackId: id,
        idle: idle ? 1 : 0,
        silentBar: playing ? 1 : 0,
        standbyTid: '',
        itemN: -1,
      });
      return false;
    }
  }

  /** Nothing plays yet, so the engine can stand on the work already, where the user left it. */
  private async prepare(track: WorkTrack, url: string): Promise<boolean> {
    const { core, items } = this.engine;
    const mine = ++this.newestPrepare;
    const token = core._loadToken;
    const isNewest = () => mine === this.newestPrepare && token === core._loadToken;
    const [seconds] = await Promise.all([leftAt(core, track), items.prepareIdle(track, url)]);
    if (seconds && isNewest()) await this.engine.plug()?.seek?.({ seconds });
    const state = await this.engine.state();
    if (isNewest()) this.engine.adoptPrepared(state, track, url);
    return true;
  }
}

export function installPressArm(engine: () => PhoneEngine | null): void {
  window.LmrPrefetchDoor = createPartRegistry();
  window.LmrPrefetchDoor.register('prefetch.arm', { urlOf: (id: string) => engine()?.arm.urlOf(id) ?? '' });
  window.LmrPrefetchArmSync = {
    apply: (_core, state, track, url) => engine()?.adoptPrepared(state, track, url) ?? false,
  };
}
