/*
 * Runs the loader against a stubbed document.head.append, which notes the address of each script
 * and answers by calling its handler, so nothing is fetched. The single test first fails all
 * candidates, then lets the second one load.
 */
import { expect, test, vi } from 'vitest';
import { createScriptLoader } from './script-loader';

const asked: string[] = [];
const absent = new Set<string>();

/** Scripts load, but for those that are absent. */
vi.spyOn(document.head, 'append').mockImplementation((...nodes) => {
  const script = nodes[0] as HTMLScriptElement;
  const address = script.getAttribute('src')!;
  asked.push(address);
  queueMicrotask(() => (absent.has(address) ? script.onerror!('') : script.onload!(new Event('load'))));
});

test('a script is looked for in one folder after the other, and anew after it was nowhere', async () => {
  window.LumoraBridge = { isNative: () => true };
  const loader = createScriptLoader();
  const load = () => loader.loadScriptFromCandidates('engine.js?v=1');
  const all = ['js/engine.js', '../engine.js', '../../engine.js', `${location.origin}/engine.js`];
  for (const address of all) absent.add(address);
  await expect(load()).rejects.toThrow('Script failed');
  expect(asked).toEqual(all);

  asked.length = 0;
  absent.delete('../engine.js');
  // Both calls share one promise and the later call gets it again, so only js/engine.js and
  // ../engine.js are asked for.
  await Promise.all([load(), load()]);
  await load();
  expect(asked).toEqual(all.slice(0, 2));
});
