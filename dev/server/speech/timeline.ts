import { type SpokenWork, sentencesOf } from './sentences';
import { SAMPLE_RATE } from './voice';

/** Rests after the heading and after every sentence. */
const HEADING_REST_MS = 900;
const SENTENCE_REST_MS = 550;

export interface Cue {
  text: string;
  spoken: string;
  startMs: number;
  endMs: number;
  /** Samples, which are bytes: where the sentence begins, and where the next one does. */
  from: number;
  to: number;
}

/** When each sentence sounds. `lengths` are the measured times of speech, one a sentence. */
export function timelineOf(work: SpokenWork, lengths: number[]): Cue[] {
  let startMs = 0;
  return sentencesOf(work).map(({ text, spoken }, index) => {
    const endMs = startMs + (lengths[index] ?? 0);
    const next = endMs + (index ? SENTENCE_REST_MS : HEADING_REST_MS);
    const cue = { text, spoken, startMs, endMs, from: samplesUntil(startMs), to: samplesUntil(next) };
    startMs = next;
    return cue;
  });
}

export function toSrt(cues: Cue[]): string {
  return cues
    .map((cue, index) => `${index + 1}\n${stamp(cue.startMs)} --> ${stamp(cue.endMs)}\n${cue.text}\n`)
    .join('\n');
}

function samplesUntil(ms: number): number {
  return Math.round((ms * SAMPLE_RATE) / 1000);
}

function stamp(ms: number): string {
  const pad = (value: number, width = 2) => String(Math.floor(value)).padStart(width, '0');
  return `${pad(ms / 3_600_000)}:${pad((ms / 60_000) % 60)}:${pad((ms / 1000) % 60)},${pad(ms % 1000, 3)}`;
}
