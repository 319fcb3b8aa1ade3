/*
 * Turns a text into sound bytes, from a file on disk if there is one and otherwise from a worker
 * thread. A call first joins a request for the same text that is still running, then tries the
 * disk, then posts the text to the worker under a number. The worker's answer carries that number
 * back, which is how it finds the promise to settle. New sound is written to disk before the
 * caller receives it.
 */
import { createHash } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';

/** Bytes a second: one byte a sample. */
export const SAMPLE_RATE = 22050;

interface Job {
  resolve(sound: Buffer): void;
  reject(error: Error): void;
}

/** Speaks sentences in a worker and keeps each on disk, so that it is spoken once. */
export class Voice {
  private worker?: Worker;
  private nextId = 1;
  private readonly jobs = new Map<number, Job>();
  private readonly underWay = new Map<string, Promise<Buffer>>();

  constructor(private readonly cacheDir: string) {}

  /** Starts the worker ahead of the first sentence: it takes a moment to load. */
  prepare(): void {
    this.worker ??= this.startWorker();
  }

  speak(text: string): Promise<Buffer> {
    const running = this.underWay.get(text);
    if (running) return running;
    // The entry goes on failure too, so a text that failed can be tried again.
    const sound = this.fromDiskOrSpoken(text).finally(() => this.underWay.delete(text));
    this.underWay.set(text, sound);
    return sound;
  }

  async close(): Promise<void> {
    const worker = this.worker;
    // Cleared before the wait, so that a sentence asked for meanwhile starts a new worker.
    this.worker = undefined;
    // A terminated worker answers nothing more, and these callers would wait forever.
    for (const job of this.jobs.values()) job.reject(new Error('The voice was stopped'));
    this.jobs.clear();
    await worker?.terminate();
  }

  private async fromDiskOrSpoken(text: string): Promise<Buffer> {
    // The hash gives any text a valid file name; its first two digits name the subfolder, so
    // "ab12…" lies in "ab/ab12…".
    const name = createHash('sha1').update(text).digest('hex');
    const file = join(this.cacheDir, name.slice(0, 2), name);
    try {
      return await readFile(file);
    } catch {
      const sound = await this.synthesise(text);
      await this.keep(file, sound);
      return sound;
    }
  }

  /** Written aside and renamed: another server may read the same file. */
  private async keep(file: string, sound: Buffer): Promise<void> {
    await mkdir(join(file, '..'), { recursive: true });
    // The process id keeps servers apart, the counter keeps apart two writes of one server.
    const aside = `${file}.${process.pid}-${this.nextId++}`;
    await writeFile(aside, sound);
    await rename(aside, file);
  }

  private synthesise(text: string): Promise<Buffer> {
    this.prepare();
    const id = this.nextId++;
    return new Promise((resolve, reject) => {
      // Registered before the text is posted, so that the answer finds its job.
      this.jobs.set(id, { resolve, reject });
      this.worker!.postMessage({ id, text });
    });
  }

  private startWorker(): Worker {
    const worker = new Worker(new URL('./voice-worker.mjs', import.meta.url));
    worker.on('message', ({ id, sound, error }: { id: number; sound?: Uint8Array; error?: string }) => {
      const job = this.jobs.get(id);
      this.jobs.delete(id);
      if (sound) job?.resolve(Buffer.from(sound));
      else job?.reject(new Error(error));
    });
    worker.on('error', error => {
      // A late error of an old worker must not drop its successor.
      if (this.worker === worker) this.worker = undefined;
      for (const job of this.jobs.values()) job.reject(error as Error);
      this.jobs.clear();
    });
    return worker;
  }
}
