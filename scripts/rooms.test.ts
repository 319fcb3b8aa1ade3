/*
 * Guards the top-level folders of `src`, the rooms, against needing each other in a circle.
 * esbuild bundles the modules in memory, and its metafile tells which file imports which; the
 * imports between two rooms are gathered per pair and direction. The test then takes the pairs
 * with the most imports first and names the imports of a pair that would close a circle.
 */
import { readdir } from 'node:fs/promises';
import { join, relative, resolve, sep } from 'node:path';
import * as esbuild from 'esbuild';
import { expect, test } from 'vitest';

const SOURCE = resolve(import.meta.dirname, '../src');
const IS_MODULE = /(?<!\.test|\.d|-fixture)\.tsx?$/;

interface Need {
  room: string;
  other: string;
  imports: string[];
}

/**
 * The metafile's paths start at the working directory, as `resolve` does. A file directly in `src`
 * counts as a room of its own, under its file name.
 */
const roomOf = (path: string) => relative(SOURCE, resolve(path)).split(sep)[0]!;

/** Which rooms need which others, the closest pairs first. Types alone don't count. */
async function needsOfRooms(): Promise<Need[]> {
  const files = await readdir(SOURCE, { recursive: true });
  const { metafile } = await esbuild.build({
    entryPoints: files.filter(file => IS_MODULE.test(file)).map(file => join(SOURCE, file)),
    outdir: 'unwritten',
    bundle: true,
    write: false,
    metafile: true,
    packages: 'external',
  });
  const needs = new Map<string, Need>();
  for (const [file, { imports }] of Object.entries(metafile.inputs)) {
    for (const { path, external } of imports) {
      // An external path is a package's name and lies in no room; the empty string makes the next
      // line skip it.
      const [room, other] = [roomOf(file), external ? '' : roomOf(path)];
      if (!other || other === room) continue;
      const need = needs.get(`${room} ${other}`) ?? { room, other, imports: [] };
      need.imports.push(`${file} → ${path}`);
      needs.set(`${room} ${other}`, need);
    }
  }
  return [...needs.values()].sort((a, b) => b.imports.length - a.imports.length);
}

test('no room needs another that needs it in turn', async () => {
  const needs = await needsOfRooms();
  const sound: Need[] = [];
  const leadsTo = (room: string, goal: string): boolean =>
    room === goal || sound.some(need => need.room === room && leadsTo(need.other, goal));
  // Of a circle the loosest pair is named: a stray import, and not the many that go the right way.
  const strays = needs.flatMap(need => {
    // With home → kernel accepted, kernel → home is a stray. It never enters `sound`, which so
    // stays free of circles, and `leadsTo` comes to an end.
    if (leadsTo(need.other, need.room)) return need.imports;
    sound.push(need);
    return [];
  });
  // A graph without imports would have no strays either, so this fails when the modules weren't
  // found.
  expect(sound.length).toBeGreaterThan(50);
  expect(strays).toEqual([]);
});
