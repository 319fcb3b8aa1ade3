import { readFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import * as esbuild from 'esbuild';

/**
 * Gives a script the helpers of `lists/shared.ts` that the first list has published, in place of a
 * copy of its own: twelve copies were a tenth of the first load.
 */
export function sharedKernel(source: string): esbuild.Plugin {
  const table = join(source, 'lists/shared.ts');
  return {
    name: 'shared-kernel',
    setup(build) {
      let files = new Set<string>();
      let contents = '';

      build.onStart(async () => {
        const paths = (await readFile(table, 'utf8')).matchAll(/from '(.+)'/g);
        files = new Set([...paths].map(([, path]) => resolve(dirname(table), path!)));
        const options = { bundle: true, format: 'esm', metafile: true, write: false } as const;
        const { metafile } = await esbuild.build({ ...options, entryPoints: [table] });
        const names = Object.values(metafile.outputs)[0]!.exports;
        // As calls without effects, those that a script doesn't use are left out.
        const lines = names.map(name => `export const ${name} = /* @__PURE__ */ take('${name}');`);
        contents = ['const take = name => window.__lmrKernel[name];', ...lines].join('\n');
      });
      build.onResolve({ filter: /^\./ }, ({ path, resolveDir }) =>
        files.has(resolve(resolveDir, path)) ? { path: 'shared', namespace: 'kernel' } : null,
      );
      build.onLoad({ filter: /^shared$/, namespace: 'kernel' }, () => ({ contents }));
    },
  };
}
