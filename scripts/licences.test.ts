/*
 * Tries `writeLicences` on a throwaway folder of packages and on hand-made esbuild metafiles, so
 * no real build is needed. `packages` puts the packages on disk and `built` describes an output
 * made of given files; the tests then read the joined text or expect a failure. Root and output
 * folder are the same, so the result is cleared away with the packages.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Metafile } from 'esbuild';
import { expect, onTestFinished, test } from 'vitest';
import { writeLicences } from './licences';

/**
 * One name per case: a plain package, one with a scope, one that leaves no code, one inside
 * another's folder, and one without a licence file.
 */
const PACKAGES = ['preact', '@noble/hashes', 'unused', 'unused/node_modules/inner', 'bare'];

async function packages(): Promise<string> {
  const root = await mkdtemp(join(tmpdir(), 'lumora-licences-'));
  // Registered before anything is written, so the folder also goes when a later step fails.
  onTestFinished(() => rm(root, { recursive: true }));
  for (const name of PACKAGES) {
    const folder = join(root, 'node_modules', name);
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, 'package.json'), JSON.stringify({ name, version: '1.0.0', license: 'MIT' }));
    if (name !== 'bare') await writeFile(join(folder, 'LICENSE'), `Terms of ${name}`);
  }
  return root;
}

/**
 * Maps each path to the bytes it left in the output. A file with 0 was read by the bundler but
 * left no code, so its package must not be named.
 */
function built(bytes: Record<string, number>): Metafile {
  const inputs = Object.fromEntries(
    Object.entries(bytes).map(([path, bytesInOutput]) => [path, { bytesInOutput }]),
  );
  return { inputs: {}, outputs: { 'a.js': { bytes: 1, inputs, imports: [], exports: [] } } };
}

test('the app carries the terms of every package whose code is in it, and of no other', async () => {
  const root = await packages();
  await writeLicences(root, root, [
    built({ 'src/a.ts': 9, 'node_modules/preact/dist/preact.mjs': 9, 'node_modules/unused/index.js': 0 }),
    built({ 'node_modules/@noble/hashes/sha2.js': 9, 'node_modules/unused/node_modules/inner/a.js': 9 }),
  ]);
  const text = await readFile(join(root, 'licences.txt'), 'utf8');
  // Sorted by folder, with `@` before the letters. `unused` is missing even though the package
  // within its folder is listed.
  expect(text.match(/Terms of .+/g)).toEqual([
    'Terms of @noble/hashes',
    'Terms of preact',
    'Terms of unused/node_modules/inner',
  ]);
});

test('a package without the text of its licence stops the build', async () => {
  const root = await packages();
  await expect(writeLicences(root, root, [built({ 'node_modules/bare/index.js': 9 })])).rejects.toThrow(
    'bare',
  );
});
