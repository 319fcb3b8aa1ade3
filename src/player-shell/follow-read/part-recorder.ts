/** Records one part for each of the reader's turns. The parts lie in memory until the take is saved. */

import type { FollowReadUpload } from '../../kernel/native-bridge';
import { flag } from '../../kernel/probe';
import type { RecordingDevice, SavedTake } from './recorder';
import { inOrder, loudnessOf, samplesIn, silence, toVoice, type Voice } from './wav';

const BLOCK = 4096;
const LOUDEST = 0x7fff;
/** The beginning of a part is measured apart: that is where a late microphone shows. */
const HEAD = samplesIn(500);
/** What is lost without anybody missing it. */
const GAP = samplesIn(500);

interface Part {
  cueI: number;
  /** As long as the reader's turn may take, and silent where nothing was heard. */
  voice: Voice;
  filled: number;
  /** Since when the reader speaks. */
  startedAt: number;
  /** Samples during which the microphone was away. */
  missed: number;
}

export interface WholeTake {
  recorded: ReadonlyMap<number, Voice>;
  /** All parts in their order, with silence where none was recorded. */
  whole: Voice[];
  lengthsMs: number[];
}

interface Host {
  /** How loud the reader is right now, 0 to 1. */
  onVoice?(level: number): void;
  onMicrophoneLost?(reason: 'perm' | 'hidden'): void;
  /** It doesn't come back either, in the middle of a part. */
  onSilenced?(): void;
  /** Puts the take somewhere safe. When it rejects, the parts stay for another try. */
  deliver(take: FollowReadUpload, sound: WholeTake): Promise<SavedTake>;
}

export function createPartRecorder({
  onVoice,
  onMicrophoneLost,
  onSilenced,
  deliver,
}: Host): RecordingDevice {
  let parts = new Map<number, Voice>();
  let context: AudioContext | undefined;
  let microphone: MediaStream | undefined;
  /** The phone may still be asking its user. */
  let opening: Promise<boolean> | undefined;
  let isWanted = false;
  let listener: ScriptProcessorNode | undefined;
  /** What is being spoken. */
  let current: Part | null = null;

  /** The reader has gone on while the microphone was away, and the recording goes on where they are. */
  function catchUp(part: Part, arriving = 0): void {
    const spoken = samplesIn(performance.now() - part.startedAt) - arriving;
    const now = Math.min(part.voice.length, spoken);
    if (now - part.filled < GAP) return;
    part.missed += now - part.filled;
    part.filled = now;
  }

  function take({ inputBuffer }: AudioProcessingEvent): void {
    if (!current) return;
    const heard = toVoice(inputBuffer.getChannelData(0), inputBuffer.sampleRate);
    catchUp(current, heard.length);
    const { voice, filled } = current;
    voice.set(heard.subarray(0, voice.length - filled), filled);
    current.filled = Math.min(voice.length, filled + heard.length);
    onVoice?.(loudnessOf(heard).peak / LOUDEST);
  }

  function endPart(): void {
    current = null;
    onVoice?.(0);
  }

  function unplug(): void {
    listener?.disconnect();
    for (const track of microphone?.getTracks() ?? []) track.stop();
    microphone = undefined;
  }

  function closeMicrophone(): void {
    isWanted = false;
    unplug();
    // It would keep the phone awake for nothing.
    void context?.suspend();
  }

  async function open(): Promise<boolean> {
    // The listener of a stream that has ended would go on writing its silence into every part.
    unplug();
    try {
      const audio = { echoCancellation: true, noiseSuppression: true, channelCount: 1 };
      microphone = await navigator.mediaDevices.getUserMedia({ audio });
      // The reader has left while the phone asked.
      if (!isWanted) {
        closeMicrophone();
        return false;
      }
      for (const track of microphone.getTracks()) track.addEventListener('ended', listenAgain);
      context ??= new AudioContext();
      listener = context.createScriptProcessor(BLOCK, 1, 1);
      listener.onaudioprocess = take;
      // It hears only while it leads somewhere, and gives nothing on.
      context.createMediaStreamSource(microphone).connect(listener).connect(context.destination);
      await context.resume();
      return true;
    } catch {
      closeMicrophone();
      onMicrophoneLost?.('perm');
      return false;
    }
  }

  function openMicrophone(): Promise<boolean> {
    isWanted = true;
    opening ??= open().finally(() => {
      opening = undefined;
    });
    return opening;
  }

  /** A call, or another app, may have taken it away. */
  const isListening = () => microphone?.active === true;

  /** The reader reads on, whatever has taken the microphone away. */
  async function listenAgain(): Promise<void> {
    if (!current || document.hidden || isListening()) return;
    if (!(await openMicrophone()) && current && !document.hidden) onSilenced?.();
  }

  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) return void listenAgain();
    if (!microphone) return;
    onVoice?.(0);
    closeMicrophone();
    onMicrophoneLost?.('hidden');
  });

  function clear(): void {
    endPart();
    parts = new Map();
  }

  return {
    requestMic: async () => ({ granted: flag(await openMicrophone()) }),
    async begin() {
      clear();
      // Open before the first word, but nobody waits for a question that the phone still asks.
      if (!isListening() && !opening && !(await openMicrophone())) throw new Error('deny');
    },
    async pauseStart(cueI, durationMs) {
      const part: Part = { cueI, voice: silence(durationMs), filled: 0, startedAt: Infinity, missed: 0 };
      parts.set(cueI, part.voice);
      current = part;
      const granted = flag(isListening() || (await openMicrophone()));
      part.startedAt = performance.now();
      return { cueI, durationMs, targetBytes: part.voice.byteLength, granted };
    },
    async pauseStop() {
      if (!current) return { peak: 0 };
      const part = current;
      const { cueI, filled } = part;
      catchUp(part);
      endPart();
      // A long text holds minutes of silence for whoever reads one line of it.
      const voice = part.voice.slice(0, Math.max(0, samplesIn(performance.now() - part.startedAt)));
      if (!filled && !isListening()) parts.delete(cueI);
      else parts.set(cueI, voice);
      const head = loudnessOf(voice.subarray(0, HEAD));
      const sizes = { written: 2 * filled, target: part.voice.byteLength, fileLen: voice.byteLength };
      return {
        cueI,
        ...sizes,
        ...loudnessOf(voice),
        missed: part.missed,
        headPk: head.peak,
        headRms: head.rms,
        headNz: head.nz,
      };
    },
    async hasParts() {
      // Asked once the reading is over, and the reader may take their time to answer.
      closeMicrophone();
      const held = [...parts].sort(([a], [b]) => a - b);
      const order = held.map(([cue]) => `p-${cue}`).join(',');
      const lens = held.map(([cue, { byteLength }]) => `p-${cue}=${byteLength}`).join(',');
      return { n: held.length, order, lens, dir: 'mem', sort: 'index' };
    },
    async discard() {
      closeMicrophone();
      clear();
    },
    async save(take) {
      endPart();
      closeMicrophone();
      const recorded = parts;
      if (!recorded.size) throw new Error('no-wav');
      const lengthsMs = String(take.cueMs).split(',').map(Number);
      const saved = await deliver(take, { recorded, whole: inOrder(recorded, lengthsMs), lengthsMs });
      recorded.clear();
      return saved;
    },
  };
}
