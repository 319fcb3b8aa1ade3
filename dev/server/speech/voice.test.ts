/*
 * Compares a voice that has spoken 250 other texts with a new one: the same verse must give
 * identical bytes.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { Voice } from './voice';

it('speaks the last of many sentences as it would speak it first', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'lumora-voice-'));
  // Separate folders, so that neither voice finds files of the other.
  const voices = ['first', 'second'].map(name => new Voice(join(folder, name)));
  onTestFinished(async () => {
    for (const voice of voices) await voice.close();
    await rm(folder, { recursive: true });
  });
  const [tired, fresh] = voices as [Voice, Voice];
  // Different numbers, so that no text is asked for twice.
  for (let count = 0; count < 250; count++) await tired.speak(`${count}`);
  const verse = '床前明月光，疑是地上霜。';
  expect((await tired.speak(verse)).equals(await fresh.speak(verse))).toBe(true);
});
