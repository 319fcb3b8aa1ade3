import type { Plugin } from '../../kernel/native-bridge';
import type { WorkTrack } from '../../kernel/work';
import type { GoOn, LoadOptions, LoadRun } from './player-types';

/**
 * What the player core asks of the phone's own engine. The core decides what plays; the engine's
 * modules make it sound, and switch from one work to the next.
 */
export interface NativeEngine {
  /** The plugin as it is now; the shell may bring it late. */
  plug(): Plugin<'LumoraPlayback'> | null;
  /** Whether a track with this address may go to the engine. */
  canUse(url?: string): boolean;
  /** Waits for a plugin that comes late. */
  waitForPlug(maxMs: number): Promise<boolean>;

  /**
   * Hands a track with its resolved address to the engine, and starts it if the user still wants sound.
   * Rejects when the engine can't play it.
   */
  load(run: LoadRun, url: string): Promise<boolean>;
  /** Signs anew and goes on from the same position. */
  reloadFresh(track: WorkTrack): Promise<boolean>;
  /** Goes on with the track that the engine holds, from its start when it had ended. */
  resume(how: GoOn): Promise<boolean>;
  /** Whether the current work sounds, and isn't still on its way. */
  isHeard(): boolean;
  /** Gives the engine up; the audio element takes over. */
  leave(): void;

  /**
   * Switches from the sounding work to another: shows it at once, looks for it among the tracks that
   * the engine already holds, and else loads it with `_cutDone` set.
   */
  openCut(track: WorkTrack, options: LoadOptions): Promise<boolean>;

  /** The engine sounds another work of the queue, which is the wanted one from now on. */
  followTo(id: string): void;
  /** The engine's second player has taken over the current work. */
  followHandOver(): void;
  startPoll(): void;
  /** Asks at once where it stands: under the native screen the poll is seconds apart. */
  readClock(): Promise<void>;
  /** The queue's row that the engine sounds, else the current track. */
  soundingTrack(): WorkTrack | null;

  /** Called before a slot is played; what it gives is called right after. */
  watchStart(index: number, options: LoadOptions): () => void;
  /** Signs the track that comes next, and puts it into the phone's engine behind the sounding one. */
  armNext(track: WorkTrack): void;
  /** The audio element has got a new source. */
  elementLoaded(): void;

  /** Keeps the app alive in the background while the audio element sounds. */
  keepAlive(sounding: boolean): void;
  pageHidden(): void;
  /** The page is back: learns what the engine did meanwhile. Never rejects. */
  catchUp(): Promise<void>;
  /** Takes over an engine that still sounds from before the page was loaded. */
  adoptSession(): Promise<boolean>;

  /** Title, cover and favourite state on the lock screen. */
  syncChrome(chrome?: { track?: WorkTrack | null; favorited?: boolean }): void;
  pcm(): { rms: number; samples: number[] | null } | null;
}
