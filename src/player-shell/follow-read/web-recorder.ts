/** Records the reader with the page's microphone. The parts lie in memory until the take is saved. */

import type { FollowReadUpload } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import type { ServerAnswer } from '../../kernel/request';
import { reportGaps } from './gap-report';
import type { RecordingDevice, SavedTake } from './recorder';
import { inOrder, loudnessOf, silence, toVoice, toWav, type Voice } from './wav';

const BLOCK = 4096;
const LOUDEST = 0x7fff;
/** The beginning of a part is measured apart: that is where a late microphone shows. */
const HEAD = silence(500).length;

interface Part {
  cueI: number;
  /** As long as the reader's turn, and silent where nothing was heard. */
  voice: Voice;
  filled: number;
}

/** `onVoice` hears how loud the reader is right now, 0 to 1. */
export function createWebRecorder(onVoice: (level: number) => void): RecordingDevice {
  let parts = new Map<number, Voice>();
  let context: AudioContext | undefined;
  let microphone: MediaStream | undefined;
  /** The phone may still be asking its user. */
  let opening: Promise<boolean> | undefined;
  let isWanted = false;
  let listener: ScriptProcessorNode | undefined;
  /** What is being spoken. */
  let current: Part | null = null;
  /** Of this take, also when it took longer than anybody waited. */
  let upload: Promise<SavedTake> | undefined;

  function take({ inputBuffer }: AudioProcessingEvent): void {
    if (!current) return;
    const { voice, filled } = current;
    const heard = toVoice(inputBuffer.getChannelData(0), inputBuffer.sampleRate);
    voice.set(heard.subarray(0, voice.length - filled), filled);
    current.filled = Math.min(voice.length, filled + heard.length);
    onVoice(loudnessOf(heard).peak / LOUDEST);
  }

  function endPart(): void {
    current = null;
    onVoice(0);
  }

  function closeMicrophone(): void {
    isWanted = false;
    listener?.disconnect();
    for (const track of microphone?.getTracks() ?? []) track.stop();
    microphone = undefined;
    // It would keep the phone awake for nothing.
    void context?.suspend();
  }

  async function open(): Promise<boolean> {
    try {
      const audio = { echoCancellation: true, noiseSuppression: true, channelCount: 1 };
      microphone = await navigator.mediaDevices.getUserMedia({ audio });
      // The reader has left while the phone asked.
      if (!isWanted) {
        closeMicrophone();
        return false;
      }
      context ??= new AudioContext();
      listener = context.createScriptProcessor(BLOCK, 1, 1);
      listener.onaudioprocess = take;
      // It hears only while it leads somewhere, and gives nothing on.
      context.createMediaStreamSource(microphone).connect(listener).connect(context.destination);
      await context.resume();
      return true;
    } catch {
      closeMicrophone();
      probe('follow-read.webmic', { reason: 'perm', key: 'webmic-perm' });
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

  document.addEventListener('visibilitychange', () => {
    if (!document.hidden || !microphone) return;
    endPart();
    closeMicrophone();
    probe('follow-read.webmic', { reason: 'hidden', key: 'webmic-hidden' });
  });

  async function send({ workId, cueCount, durationMs, cueMs, kind }: FollowReadUpload): Promise<SavedTake> {
    const sent = parts;
    if (!sent.size) throw new Error('no-wav');
    const lengths = String(cueMs).split(',').map(Number);
    const whole = inOrder(sent, lengths);
    reportGaps(sent, whole, lengths);
    const form = new FormData();
    const fields = { work_id: workId, cue_count: cueCount, duration_ms: durationMs, cue_ms: cueMs, kind };
    for (const [name, value] of Object.entries(fields)) form.set(name, String(value));
    form.set('file', toWav(whole), 'session.wav');
    const request = { method: 'POST', body: form };
    const path = 'api/follow-read/upload.php';
    const answer = await window.LumoraNativeApp!.fetchJson<SavedTake & ServerAnswer>(path, request);
    if (answer?.success !== true) throw new Error(answer?.message || '没保存成功');
    sent.clear();
    return answer;
  }

  function clear(): void {
    endPart();
    upload = undefined;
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
      const part = { cueI, voice: silence(durationMs), filled: 0 };
      parts.set(cueI, part.voice);
      current = part;
      const granted = flag(isListening() || (await openMicrophone()));
      return { cueI, durationMs, targetBytes: part.voice.byteLength, granted };
    },
    async pauseStop() {
      if (!current) return {};
      const { cueI, voice, filled } = current;
      endPart();
      const head = loudnessOf(voice.subarray(0, HEAD));
      const sizes = { written: 2 * filled, target: voice.byteLength, fileLen: voice.byteLength };
      return {
        cueI,
        ...sizes,
        ...loudnessOf(voice),
        headPk: head.peak,
        headRms: head.rms,
        headNz: head.nz,
      };
    },
    hasParts: async () => ({ n: parts.size }),
    async discard() {
      closeMicrophone();
      clear();
    },
    async save(take) {
      endPart();
      closeMicrophone();
      upload ??= send(take);
      try {
        return await upload;
      } catch (error) {
        upload = undefined;
        throw error;
      }
    },
  };
}
