import { readdir } from 'node:fs/promises';
import { join, relative, resolve, sep } from 'node:path';
import * as esbuild from 'esbuild';
import { expect, test } from 'vitest';

const SOURCE = resolve(import.meta.dirname, '../src');
const IS_MODULE = /(?<!\.test|\.d|-fixture)\.tsx?$/;

const roomOf = (path: string) => relative(SOURCE, resolve(path)).split(sep)[0]!;

/** Room → the rooms that it needs, each with one import that says so. Types alone don't count. */
async function needsOfRooms(): Promise<Map<string, Map<string, string>>> {
  const files = await readdir(SOURCE, { recursive: true });
  const { metafile } = await esbuild.build({
    entryPoints: files.filter(file => IS_MODULE.test(file)).map(file => join(SOURCE, file)),
    outdir: 'unwritten',
    bundle: true,
    write: false,
    metafile: true,
    packages: 'external',
  });
  const needs = new Map<string, Map<string, string>>();
  for (const [file, { imports }] of Object.entries(metafile.inputs)) {
    const room = roomOf(file);
    if (!needs.has(room)) needs.set(room, new Map());
    for (const { path, external } of imports) {
      if (!external && roomOf(path) !== room) needs.get(room)!.set(roomOf(path), `${file} → ${path}`);
    }
  }
  return needs;
}

test('no room needs another that needs it in turn', async () => {
  const needs = await needsOfRooms();
  const leadsTo = (room: string, goal: string, seen = new Set<string>()): boolean => {
    if (room === goal) return true;
    if (seen.has(room)) return false;
    seen.add(room);
    return [...needs.get(room)!.keys()].some(next => leadsTo(next, goal, seen));
  };
  const circles = [...needs].flatMap(([room, others]) =>
    [...others].filter(([other]) => leadsTo(other, room)).map(([, line]) => line),
  );
  expect(needs.get('lists')!.size).toBeGreaterThan(5);
  expect(circles).toEqual([]);
});
