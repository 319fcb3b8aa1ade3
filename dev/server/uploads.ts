import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Exchange, Refusal, type Reply } from './exchange';
import { staticFile } from './static-files';

const ENDINGS: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'audio/wav': 'wav',
  'audio/x-wav': 'wav',
  'audio/mpeg': 'mp3',
  'audio/mp4': 'm4a',
  'audio/webm': 'webm',
  'audio/ogg': 'ogg',
};

/** Pictures and recordings that members have sent. */
export class Uploads {
  private readonly folder: string;

  /** Without a folder they last as long as the server. */
  constructor(private readonly kept?: string) {
    this.folder = kept ?? mkdtempSync(join(tmpdir(), 'lumora-uploads-'));
    if (kept) mkdirSync(kept, { recursive: true });
  }

  /** Keeps a file of the wanted kind, "image" or "audio", and gives its name. */
  async keep(file: File | undefined, kind: 'image' | 'audio'): Promise<string> {
    const type = file?.type.split(';')[0] ?? '';
    const ending = ENDINGS[type];
    if (!file?.size || !ending || !type.startsWith(kind)) throw new Refusal('不支持的文件');
    const name = `${randomBytes(8).toString('hex')}.${ending}`;
    await writeFile(join(this.folder, name), Buffer.from(await file.arrayBuffer()));
    return name;
  }

  answer(name: string, exchange: Exchange): Promise<Reply | null> {
    return staticFile(this.folder, name, exchange);
  }

  close(): void {
    if (!this.kept) rmSync(this.folder, { recursive: true, force: true });
  }
}
