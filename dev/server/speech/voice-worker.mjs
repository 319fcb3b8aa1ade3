// Speaks one sentence per message. Plain JavaScript, so that any Node can start it as a worker.
import { readFileSync } from 'node:fs';
import { parentPort } from 'node:worker_threads';
import ESpeakNg from 'espeak-ng';

const WORDS_PER_MINUTE = '130';
const HEADER_BYTES = 44;
/**
 * Samples of a smaller amplitude count as silence at either end of a sentence.
 */
const SILENCE = 260;
const OUTPUT = '/out.wav';

const binary = readFileSync(new URL('espeak-ng.wasm', import.meta.resolve('espeak-ng')));
const { exports, module } = await start(new WebAssembly.Module(binary));
const { memory, stackAlloc, stackSave, stackRestore, __main_argc_argv: main } = exports;
// The program runs once and ends. It runs again when its memory and its stack are as they were before.
const unused = new Uint8Array(memory.buffer).slice();
const top = stackSave();

async function start(compiled) {
  let instance;
  const module = await ESpeakNg({
    noInitialRun: true,
    // Instantiating by hand gives access to the raw exports, which `run` needs for the memory, the
    // stack and `main`.
    instantiateWasm(imports, done) {
      instance = new WebAssembly.Instance(compiled, imports);
      done(instance, compiled);
      return instance.exports;
    },
  });
  return { exports: instance.exports, module };
}

function run(words) {
  // A fresh view each time, since memory that has grown leaves older views detached. What grew
  // beyond the first snapshot is zeroed.
  const bytes = new Uint8Array(memory.buffer);
  bytes.set(unused);
  bytes.fill(0, unused.length);
  stackRestore(top);
  const places = words.map(word => {
    const text = Buffer.from(`${word}\0`);
    const place = stackAlloc(text.length);
    bytes.set(text, place);
    return place;
  });
  // The argument list of a C program: 4-byte pointers with a null at the end. Eight words take
  // nine entries, 36 bytes.
  const list = stackAlloc((places.length + 1) * 4);
  new Uint32Array(memory.buffer, list).set([...places, 0]);
  return main(places.length, list);
}

function speak(text) {
  const failed = run(['espeak-ng', '-v', 'cmn', '-s', WORDS_PER_MINUTE, '-w', OUTPUT, text]);
  if (failed) throw new Error(`The voice could not say "${text}"`);
  const wave = module.FS.readFile(OUTPUT);
  module.FS.unlink(OUTPUT);
  // `slice` copies, so the new buffer holds the samples alone; `subarray` would still share the
  // one with the header.
  return toMuLaw(trimSilence(new Int16Array(wave.slice(HEADER_BYTES).buffer)));
}

/**
 * A sentence of nothing but silence comes back empty.
 */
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
    // The limit keeps the biased magnitude within 32767, and so the exponent within 0 to 7. Sample
    // 1000 becomes 1132, exponent 3, mantissa 1, byte 0xce; sample 0 becomes 0xff.
    const magnitude = Math.min(Math.abs(samples[i]), 32635) + 132;
    const exponent = 24 - Math.clz32(magnitude);
    coded[i] = ~(sign | (exponent << 4) | ((magnitude >> (exponent + 3)) & 0x0f));
  }
  return coded;
}

parentPort.on('message', ({ id, text }) => {
  try {
    parentPort.postMessage({ id, sound: speak(text) });
  } catch (error) {
    // A failure is answered under the same id, and the worker goes on to the next message.
    parentPort.postMessage({ id, error: String(error) });
  }
});
