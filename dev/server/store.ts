import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

const SAVE_AFTER = 500;

/** What the server remembers. Each room keeps its own part, plain data that JSON can hold. */
export class Store {
  private readonly parts: Record<string, object>;
  private timer?: NodeJS.Timeout;

  constructor(private readonly file?: string) {
    this.parts = file && existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
  }

  /** The part `name`, made by `initial` the first time. Change it in place. */
  part<T extends object>(name: string, initial: () => T): T {
    this.parts[name] ??= initial();
    return this.parts[name] as T;
  }

  /** Called after every request that may have changed something. */
  saveSoon(): void {
    if (!this.file || this.timer) return;
    this.timer = setTimeout(() => this.save(), SAVE_AFTER);
  }

  save(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (!this.file) return;
    mkdirSync(dirname(this.file), { recursive: true });
    writeFileSync(`${this.file}.new`, JSON.stringify(this.parts));
    renameSync(`${this.file}.new`, this.file);
  }
}
