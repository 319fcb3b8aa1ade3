/** Records the reader with the page's microphone. The parts lie in memory until the take is saved. */

import type { FollowReadUpload } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import type { ServerAnswer } from '../../kernel/request';
import type { RecordingDevice, SavedTake } from './recorder';
import { silence, toVoice, toWav, type Voice } from './wav';

const BLOCK = 4096;

interface Part {
  /** As long as the reader's turn, and silent where nothing was heard. */
  voice: Voice;
  filled: number;
}

export function createWebRecorder(): RecordingDevice {
  let parts = new Map<number, Voice>();
  let context: AudioContext | undefined;
  let microphone: MediaStream | undefined;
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
  }

  function closeMicrophone(): void {
    listener?.disconnect();
    for (const track of microphone?.getTracks() ?? []) track.stop();
    microphone = undefined;
  }

  function release(): void {
    current = null;
    closeMicrophone();
  }

  async function requestMic(): Promise<{ granted: 0 | 1 }> {
    try {
      const audio = { echoCancellation: true, noiseSuppression: true, channelCount: 1 };
      const stream = await navigator.mediaDevices.getUserMedia({ audio });
      closeMicrophone();
      microphone = stream;
      context ??= new AudioContext();
      await context.resume();
      listener = context.createScriptProcessor(BLOCK, 1, 1);
      listener.onaudioprocess = take;
      // It hears only while it leads somewhere, and gives nothing on.
      context.createMediaStreamSource(stream).connect(listener).connect(context.destination);
      return { granted: 1 };
    } catch {
      probe('follow-read.webmic', { reason: 'perm', key: 'webmic-perm' });
      return { granted: 0 };
    }
  }

  document.addEventListener('visibilitychange', () => {
    if (!document.hidden || !microphone) return;
    release();
    probe('follow-read.webmic', { reason: 'hidden', key: 'webmic-hidden' });
  });

  async function send({ workId, cueCount, durationMs, cueMs, kind }: FollowReadUpload): Promise<SavedTake> {
    const sent = parts;
    if (!sent.size) throw new Error('no-wav');
    const lengths = String(cueMs).split(',').map(Number);
    const form = new FormData();
    const fields = { work_id: workId, cue_count: cueCount, duration_ms: durationMs, cue_ms: cueMs, kind };
    for (const [name, value] of Object.entries(fields)) form.set(name, String(value));
    form.set('file', toWav(sent, lengths), 'session.wav');
    const request = { method: 'POST', body: form };
    const path = 'api/follow-read/upload.php';
    const answer = await window.LumoraNativeApp!.fetchJson<SavedTake & ServerAnswer>(path, request);
    if (answer?.success !== true) throw new Error(answer?.message);
    sent.clear();
    return answer;
  }

  function clear(): void {
    current = null;
    upload = undefined;
    parts = new Map();
  }

  return {
    requestMic,
    begin: async () => clear(),
    async pauseStart(cueI, durationMs) {
      const part = { voice: silence(durationMs), filled: 0 };
      parts.set(cueI, part.voice);
      current = part;
      if (!microphone) await requestMic();
      return { cueI, durationMs, granted: Number(microphone !== undefined) };
    },
    async pauseStop() {
      const written = current?.filled ?? 0;
      current = null;
      return { written };
    },
    hasParts: async () => ({ n: parts.size }),
    async discard() {
      closeMicrophone();
      clear();
    },
    async save(take) {
      release();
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
