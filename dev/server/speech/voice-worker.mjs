// Speaks one sentence per message. Plain JavaScript, so that any Node can start it as a worker.
import { readFileSync } from 'node:fs';
import { parentPort } from 'node:worker_threads';
import ESpeakNg from 'espeak-ng';

const WORDS_PER_MINUTE = '130';
const HEADER_BYTES = 44;
const SILENCE = 260;

const binary = readFileSync(new URL('espeak-ng.wasm', import.meta.resolve('espeak-ng')));
const compiled = new WebAssembly.Module(binary);

/** The voice's program runs once and ends, so every sentence gets a fresh instance of the compiled module. */
async function speak(text) {
  const program = await ESpeakNg({
    arguments: ['-v', 'cmn', '-s', WORDS_PER_MINUTE, '-w', '/out.wav', text],
    instantiateWasm(imports, done) {
      const instance = new WebAssembly.Instance(compiled, imports);
      done(instance, compiled);
      return instance.exports;
    },
  });
  const wave = program.FS.readFile('/out.wav');
  const samples = new Int16Array(wave.slice(HEADER_BYTES).buffer);
  return toMuLaw(trimSilence(samples));
}

function trimSilence(samples) {
  let from = 0;
  let to = samples.length;
  while (from < to && Math.abs(samples[from]) < SILENCE) from++;
  while (to > from && Math.abs(samples[to - 1]) < SILENCE) to--;
  return samples.subarray(from, to);
}

/** Telephone coding: half the bytes, and every browser plays it. */
function toMuLaw(samples) {
  const coded = new Uint8Array(samples.length);
  for (let i = 0; i < samples.length; i++) {
    const sign = samples[i] < 0 ? 0x80 : 0;
    const magnitude = Math.min(Math.abs(samples[i]), 32635) + 132;
    const exponent = 24 - Math.clz32(magnitude);
    coded[i] = ~(sign | (exponent << 4) | ((magnitude >> (exponent + 3)) & 0x0f));
  }
  return coded;
}

parentPort.on('message', async ({ id, text }) => {
  try {
    parentPort.postMessage({ id, sound: await speak(text) });
  } catch (error) {
    parentPort.postMessage({ id, error: String(error) });
  }
});
