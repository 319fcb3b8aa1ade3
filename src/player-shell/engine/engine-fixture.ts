import { onTestFinished, vi } from 'vitest';
import { toUri, writeFile } from '../../../dev/shell/data-folder';
import type { Phone } from '../../../dev/shell/phone';
import { installShell, type Shell } from '../../../dev/shell/shell';
import { QUIET_APP } from '../../../test/quiet-app';
import { idOf, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../core/player-core';
import { setUpPlayer, tone, works } from '../core/player-fixture';

export { works };

/** Every audio element that was ever made, so that a test can hear a second sound. */
const elements = new Set<HTMLAudioElement>();

function putShellOn(): Shell {
  window.Audio = new Proxy(window.Audio, {
    construct(Make, given) {
      const element = new Make(...given);
      elements.add(element);
      return element;
    },
  });
  return installShell();
}

/** A player on the phone's engine. Every work sounds from a file on the phone. */
export async function setUpEngine({
  seconds = 5,
  /** May hold an address back, or refuse it. */
  address: before = () => {},
}: {
  seconds?: number;
  address?(track: WorkTrack): void | Promise<void>;
} = {}): Promise<{
  core: PlayerCore;
  phone: Phone;
  shell: Shell;
  told: [event: string, what: unknown][];
}> {
  const shell = window.__shell ?? putShellOn();
  const { phone } = shell;
  phone.engine.stop();
  window.LumoraNativeApp = { ...QUIET_APP, isNativeEngineFlagOn: () => true } as never;
  const { core, told } = setUpPlayer();
  const sound = tone(seconds);
  const written = new Map<string, Promise<void>>();
  const address = async (source: string, track: WorkTrack) => {
    const path = `tones/${source}-${idOf(track)}.wav`;
    if (!written.has(path)) written.set(path, writeFile(path, sound));
    await written.get(path);
    return toUri(path);
  };
  const sign = async (track: WorkTrack | null) => {
    await before(track!);
    track!.playback_url = await address('work', track!);
    return track!.playback_url;
  };
  Object.assign(window.LumoraAudioAccess!, {
    resolveTrackUrl: sign,
    prefetchTrackUrl: track => sign(track).catch(() => ''),
    resolveFollowReadUrl: track => address('own', track),
    bindReporterCore() {},
  } satisfies Partial<Window['LumoraAudioAccess']>);

  onTestFinished(() => {
    delete window.LumoraAudioCache;
    phone.wake();
    phone.setOnline(true);
    shell.mend();
    core.engine.leave();
    // The page's next player must find the engine at rest.
    core.engine.catchUp = async () => {};
  });
  return { core, phone, shell, told };
}

/** Until the engine sounds that work, and nothing else sounds. */
export async function heardAlone(phone: Phone, id: number): Promise<void> {
  await vi.waitFor(() => {
    const { trackId, isPlaying } = phone.engine.state();
    const sounding = [...elements].filter(element => !element.paused && !element.ended).length;
    if (trackId !== String(id) || !isPlaying || sounding !== 1) {
      throw new Error(`The engine is on ${trackId}, playing: ${isPlaying}; ${sounding} sounds`);
    }
  }, 10_000);
}
