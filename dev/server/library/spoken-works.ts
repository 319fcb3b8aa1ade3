/*
 * Reads the sample library from JSON files in dev/library and gives each text the pinyin of its
 * author, which is kept once per author in a file of its own.
 */
import { readFile } from 'node:fs/promises';
import type { SpokenWork } from '../speech/sentences';

/** A text as it lies in the sample library. */
export interface Text extends SpokenWork {
  id: number;
  dynasty: string;
  genre: string;
  types: string[];
  book?: string;
  section?: string;
}

export async function readLibraryFile<T>(name: string): Promise<T> {
  return JSON.parse(await readFile(new URL(`../../library/${name}`, import.meta.url), 'utf8')) as T;
}

export async function readSpokenWorks(): Promise<Text[]> {
  const [texts, authors] = await Promise.all([
    readLibraryFile<Omit<Text, 'authorPinyin'>[]>('works.json'),
    readLibraryFile<Record<string, string>>('authors.json'),
  ]);
  // An author without an entry gets an empty pinyin, so the field is a string on each text.
  return texts.map(text => ({ ...text, authorPinyin: authors[text.author] ?? '' }));
}
