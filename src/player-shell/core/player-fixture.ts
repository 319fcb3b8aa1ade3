/*
 * Gives tests a real player on a fresh audio element, with a generated tone behind every address.
 * `setUpPlayer` puts storage, audio access and the facade in place before it asks for the core,
 * then records some events in `told`. Each address names its source and work after a `#`, and
 * `heard` reads that id back to learn what the element really holds.
 */
import { onTestFinished, vi } from 'vitest';
import { installStateWrite } from '../../kernel/storage/state-write';
import { idOf, type WorkTrack } from '../../kernel/work';
import { PhoneEngine } from '../engine/phone-engine';
import { lastAuth } from './address/signing-request';
import type { PlayerCore } from './player-core';
import { installPlayerCore } from './player-facade';

const RATE = 8000;

/** A quiet tone as a WAV file of one channel with one byte a sample. */
export function tone(seconds: number): Blob {
  // One-byte WAV samples are unsigned with silence at 128, so the tone stays between 120 and 136.
  // Three seconds make 24000 samples.
  const samples = Uint8Array.from({ length: RATE * seconds }, (_, at) => 128 + 8 * Math.sin(at / 3));
  const header = new Uint8Array(44);
  header.set(new TextEncoder().encode('RIFF____WAVEfmt ____________________data'));
  const fields = new DataView(header.buffer);
  fields.setUint32(4, 36 + samples.length, true);
  // Little-endian words that each fill two 16-bit fields where needed: 0x0001_0001 is PCM and one
  // channel, 0x0008_0001 is one byte a frame and 8 bits a sample.
  [16, 0x0001_0001, RATE, RATE, 0x0008_0001].forEach((field, at) => {
    fields.setUint32(16 + 4 * at, field, true);
  });
  fields.setUint32(40, samples.length, true);
  return new Blob([header, samples], { type: 'audio/wav' });
}

export function works(...ids: number[]): WorkTrack[] {
  return ids.map(id => ({ id, title: `第${id}篇` }));
}

/**
 * A player on an audio element of its own. Every work sounds from an address that `address` may hold
 * back or refuse.
 */
export function setUpPlayer(
  address: (track: WorkTrack, source: 'work' | 'myRead' | 'square') => Promise<void> | void = () => {},
  seconds = 3,
): { core: PlayerCore; told: [event: string, what: unknown][] } {
  const url = URL.createObjectURL(tone(seconds));
  const from = (source: 'work' | 'myRead' | 'square') => async (track: WorkTrack) => {
    // A promise that stays pending holds the address back; a rejection makes the resolver fail.
    await address(track, source);
    return `${url}#${source}-${idOf(track)}`;
  };
  localStorage.clear();
  installStateWrite();
  window.LumoraAudioAccess = {
    resolveTrackUrl: from('work'),
    resolveFollowReadUrl: from('myRead'),
    resolveSquareShareUrl: from('square'),
    prefetchTrackUrl: async () => '',
    bindReporter() {},
    lastAuth,
    isWechatSharePlay: () => false,
    absolutePlayUrl: (given: string) => given,
  } as Partial<Window['LumoraAudioAccess']> as Window['LumoraAudioAccess'];
  // Drops the core of an earlier test, so `getCore` below builds one on this audio element.
  installPlayerCore(core => new PhoneEngine(core));
  const audio = new Audio();
  const core = window.LmrPlayerCore!.getCore(audio);
  const told: [string, unknown][] = [];
  for (const event of ['trackchange', 'playstate', 'error', 'ended', 'sleephalt'] as const) {
    core.on(event, (what?: unknown) =>
      told.push([event, event === 'trackchange' ? idOf(what as WorkTrack | null) : what]),
    );
  }
  onTestFinished(() => {
    core.pause();
    audio.removeAttribute('src');
    URL.revokeObjectURL(url);
  });
  return { core, told };
}

/** Until that work is heard. */
export async function heard(core: PlayerCore, id: number): Promise<void> {
  await vi.waitFor(() => {
    const { track, playing, currentTime } = core.getState();
    // A source ending in `#work-7` gives "7"; dashes earlier in the blob address don't matter.
    const at = core.audio.src.split('-').pop();
    // During a switch the shown work can be ahead of the element, so both ids must match.
    if (!playing || !currentTime || idOf(track) !== String(id) || at !== String(id)) {
      throw new Error(`Heard ${at} at ${currentTime} s, playing: ${playing}, shown: ${idOf(track)}`);
    }
  }, 4000);
}
