// Speaks the whole library once and notes how long each sentence takes, so that subtitles need no speech.
// Run after a change of works.json, authors.json or the voice: npx tsx dev/library/measure.ts
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { readSpokenWorks } from '../server/library/spoken-works';
import { sentencesOf } from '../server/speech/sentences';
import { SAMPLE_RATE, Voice } from '../server/speech/voice';

const VOICES = 4;

const works = await readSpokenWorks();
const voices = Array.from({ length: VOICES }, () => new Voice(join(tmpdir(), 'lumora-measure')));
const lengths: Record<string, number[]> = {};
const waiting = [...works];

await Promise.all(
  voices.map(async voice => {
    for (let work = waiting.shift(); work; work = waiting.shift()) {
      const times: number[] = [];
      for (const { spoken } of sentencesOf(work)) {
        times.push(Math.ceil(((await voice.speak(spoken)).length / SAMPLE_RATE) * 1000));
      }
      lengths[work.id] = times;
    }
    await voice.close();
  }),
);

const rows = works.map(work => `"${work.id}":${JSON.stringify(lengths[work.id])}`);
await writeFile(new URL('./lengths.json', import.meta.url), `{\n${rows.join(',\n')}\n}\n`);
