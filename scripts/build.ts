/*
 * Turns the source folder into the app as it is served: scripts, styles, islands, joined pages,
 * copied public files, a licence text and an asset index. `createBuilder` empties the output
 * folder and prepares four esbuild contexts; `rebuild` runs them beside the page build and the
 * copying, then writes the licences from the metafiles of them all, and the index last. The
 * contexts live until `close` disposes of them. `build` does one such round, and so does running
 * the script directly.
 */
import { readdirSync } from 'node:fs';
import { cp, mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { dirname, join, parse, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import * as esbuild from 'esbuild';
import { readRelease } from '../dev/server/releases.ts';
import type { BuildSettings } from '../src/kernel/build-settings';
import { INDEX_FILE } from '../src/updates/bundle-files.ts';
import { writeAssetIndex } from './asset-index.ts';
import { iconStrip } from './icon-strip.ts';
import { writeLicences } from './licences.ts';
import { inlineScripts, joinMarkup } from './markup.ts';
import { sharedKernel } from './shared-kernel.ts';

const ROOT = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const SOURCE = join(ROOT, 'src');
const TARGET = 'chrome90';

/** Scripts beside the thirteen lists: address without its ending → source file. */
const SINGLE_SCRIPTS: Record<string, string> = {
  'js/lumora-crash-log': 'lists/lumora-crash-log.ts',
  'js/lumora-app-config': 'lists/lumora-app-config.ts',
  'js/divineModeEarlyInit': 'lists/divineModeEarlyInit.ts',
  'js/native-player-screen': 'lists/native-player-screen.ts',
  'js/native-player-checks': 'lists/native-player-checks.ts',
  'js/lumoraNativeOta': 'lists/lumoraNativeOta.ts',
  'js/lumoraAppBuildInfo': 'lists/lumoraAppBuildInfo.ts',
  'js/release-dialog': 'lists/release-dialog.ts',
  'js/divinePageMode': 'lists/divinePageMode.ts',
  'js/engine3d/engine3d-core-wrapper': 'lists/engine3d-core-wrapper.ts',
  'js/player-document': 'lists/player-document.ts',
  'js/player-follow-read': 'lists/player-follow-read.ts',
  'js/lumoraServiceWorkerRegister': 'lists/lumoraServiceWorkerRegister.ts',
  sw: 'lists/sw.ts',
  'js/social-pages': 'lists/social-pages.ts',
  'js/clean-markup': 'lists/clean-markup.ts',
  'js/theme-download': 'lists/theme-download.ts',
  'js/video-pager': 'lists/video-pager.ts',
};

/** What the first screen doesn't need: `kernel/late-room.ts` loads them, so they share the lists' helpers. */
const LATE_ROOMS = [
  'profile-pages',
  'player-sheets',
  'discover-pages',
  'home-directories',
  'random-checks',
  'islands',
  'in-shell',
  'message-pages',
  'sign-in',
  'list-pages',
];

/** Setting of the app → variable of the build's environment. */
const SETTINGS = {
  mainHost: 'LUMORA_MAIN_HOST',
  standaloneHost: 'LUMORA_STANDALONE_HOST',
  apiBase: 'LUMORA_API_BASE',
  mediaBase: 'LUMORA_MEDIA_BASE',
  socketUrl: 'LUMORA_SOCKET_URL',
  nativeOrigin: 'LUMORA_NATIVE_ORIGIN',
  publicOrigin: 'LUMORA_PUBLIC_ORIGIN',
  legalBase: 'LUMORA_LEGAL_BASE',
  contactWechat: 'LUMORA_CONTACT_WECHAT',
  operatorName: 'LUMORA_OPERATOR_NAME',
  operatorHost: 'LUMORA_OPERATOR_HOST',
  siteFiling: 'LUMORA_SITE_FILING',
  appFiling: 'LUMORA_APP_FILING',
  filingRegister: 'LUMORA_FILING_REGISTER',
  storageDomain: 'LUMORA_STORAGE_DOMAIN',
  storageHost: 'LUMORA_STORAGE_HOST',
  storageBuckets: 'LUMORA_STORAGE_BUCKETS',
  formerSkinHosts: 'LUMORA_FORMER_SKIN_HOSTS',
  packageName: 'LUMORA_PACKAGE_NAME',
  ownerAccounts: 'LUMORA_OWNER_ACCOUNTS',
} satisfies Record<keyof BuildSettings, string>;

/**
 * With `jsx: 'automatic'`, esbuild adds an import of Preact's JSX runtime to files with markup. In
 * the islands' build this alias sends that import to the shared module instead.
 */
const SHARED_JSX = { 'preact/jsx-runtime': join(SOURCE, 'islands/shared-jsx.ts') };

/**
 * Name in the output folder → template in the source folder, from which the page's parts are
 * joined.
 */
const PAGES = { 'index.html': 'boot/app-page/index.html', 'boot.html': 'boot/boot.html' };

/**
 * Any message on this stream reloads the page. It goes in after the markup, and only with
 * `liveReload`.
 */
const RELOAD_SCRIPT =
  '<script>new EventSource("/lumora/dev/reload").onmessage = () => location.reload();</script>';

export interface BuildOptions {
  outdir?: string;
  /** Readable code, and missing elements are reported in the console. */
  dev?: boolean;
  /** Pages load themselves anew after each build. */
  liveReload?: boolean;
}

export interface Builder {
  /** Pictures, sounds and fonts may be left as they are: copying them takes longer than all else. */
  rebuild(filesToo?: boolean): Promise<void>;
  /**
   * Ends the esbuild contexts; the builder can't be used afterwards.
   */
  close(): Promise<void>;
}

/**
 * Variables that are unset or empty leave no key behind, so the app can tell a missing setting
 * from a given one. With only `LUMORA_API_BASE=/api` set, the result is `{ apiBase: '/api' }`.
 */
function givenSettings(): Partial<BuildSettings> {
  const given = Object.entries(SETTINGS).map(([name, variable]) => [name, process.env[variable]]);
  return Object.fromEntries(given.filter(([, value]) => value));
}

/**
 * The base of every esbuild call here, including the small scripts inside pages. Values under
 * `define` are pasted into the code as source text, which is why they are turned into JSON first.
 * The metafile is needed later to find the packages whose code was bundled.
 */
function common(dev: boolean): esbuild.BuildOptions {
  return {
    bundle: true,
    target: TARGET,
    minify: !dev,
    charset: 'utf8',
    // The terms of other people's code stand in a file beside it.
    legalComments: 'none',
    metafile: true,
    logLevel: 'warning',
    jsx: 'automatic',
    jsxImportSource: 'preact',
    define: {
      __DEV__: String(dev),
      __SETTINGS__: JSON.stringify(givenSettings()),
      __ISLAND_HOSTS__: JSON.stringify(Object.keys(islandScripts()).filter(name => name.endsWith('-host'))),
    },
  };
}

/** Addresses in the style sheet are those of the served page, so they pass through unchanged. */
export function styleOptions(dev: boolean): esbuild.BuildOptions {
  // The `external` patterns are compared with the address as written in the style sheet, beginning
  // with `../`. A picture or font with another ending needs a pattern of its own, or esbuild tries
  // to find and bundle it.
  return {
    ...common(dev),
    plugins: [iconStrip],
    entryPoints: { lumora: join(SOURCE, 'styles/index.css') },
    external: ['../*.png', '../*.webp', '../*.jpg', '../*.svg', '../*.ttf', '../*.woff2'],
  };
}

/** Scripts that islands load on demand: each `*-host`, `*-bridge` and `*-view` in a folder of its own. */
function islandScripts(): Record<string, string> {
  // The paths are relative to `islands`, such as `player/seek-host.tsx`. The pattern asks for a
  // slash before the name, so a file directly in `islands` is no entry.
  const files = readdirSync(join(SOURCE, 'islands'), { recursive: true, encoding: 'utf8' });
  const scripts = files.filter(file => /\/[\w-]+-(host|bridge|view)\.tsx?$/.test(file));
  // The folder is dropped: `player/seek-host.tsx` becomes the entry `seek-host`. Names must
  // therefore be unique across folders, since of two equal ones the later replaces the earlier.
  return Object.fromEntries(scripts.map(file => [parse(file).name, join(SOURCE, 'islands', file)]));
}

/** The thirteen lists, in order: address without its ending, and source file. */
async function listEntries(): Promise<[string, string][]> {
  const lists = (await readdir(join(SOURCE, 'lists'))).filter(file => /^js-\d\d-.*\.ts$/.test(file));
  // The numbers have two digits, so sorting by text also sorts by number. `js-09-home.ts` becomes
  // `js/lmr-list/js-09-home`.
  return lists.sort().map(file => [`js/lmr-list/${file.slice(0, -3)}`, join(SOURCE, 'lists', file)]);
}

/**
 * Writes the pages and returns the metafiles of the scripts compiled into them, which no file in
 * the output folder would otherwise account for.
 */
async function buildPages(outdir: string, dev: boolean, liveReload: boolean): Promise<esbuild.Metafile[]> {
  const metafiles: esbuild.Metafile[] = [];
  const compile = async (file: string, run: string) => {
    // A made-up entry that imports one function and calls it. For `boot/boot.ts` and `start` it
    // reads `import { start } from './boot/boot.ts'; start();`, and `resolveDir` makes `./` mean
    // the source folder.
    const contents = `import { ${run} } from './${file}'; ${run}();`;
    const built = await esbuild.build({
      ...common(dev),
      stdin: { contents, resolveDir: SOURCE },
      write: false,
      metafile: true,
    });
    // The code ends up in the page and not in a file, but packages inside it still owe their
    // licence text.
    metafiles.push(built.metafile);
    return built.outputFiles[0]!.text.trim();
  };
  await Promise.all(
    Object.entries(PAGES).map(async ([name, file]) => {
      const page = await inlineScripts(await joinMarkup(SOURCE, file), compile);
      await writeFile(join(outdir, name), page + (liveReload ? RELOAD_SCRIPT : '') + '\n');
    }),
  );
  return metafiles;
}

/** Keeps the compilers warm, so that a second build takes a fraction of the first. Begins with an empty folder. */
export async function createBuilder({
  outdir = join(ROOT, 'dist'),
  dev = false,
  liveReload = false,
}: BuildOptions = {}): Promise<Builder> {
  // Has to be read before the folder is emptied, since the former index lies in it. Each `rebuild`
  // passes on the index of the build before and keeps the new one.
  let index = await readRelease(join(outdir, INDEX_FILE));
  await rm(outdir, { recursive: true, force: true });
  // The first list is set apart because it is compiled without the `sharedKernel` plugin, together
  // with the single scripts; the later lists and the late rooms get the plugin.
  const [firstList, ...laterLists] = await listEntries();
  const singles = Object.entries(SINGLE_SCRIPTS).map(([name, file]) => [name, join(SOURCE, file)]);
  const lateRooms = LATE_ROOMS.map(name => [`js/${name}`, join(SOURCE, 'lists', `${name}.ts`)]);
  const scripts = { ...common(dev), outdir, format: 'iife', sourcemap: dev && 'linked' } as const;
  // Entry points are fixed when a context is made. Edits in known files come with the next
  // `rebuild`, but a new list or island becomes an entry only in a new builder.
  const js = await esbuild.context({ ...scripts, entryPoints: Object.fromEntries([firstList!, ...singles]) });
  const lists = await esbuild.context({
    ...scripts,
    entryPoints: Object.fromEntries([...laterLists, ...lateRooms]),
    plugins: [sharedKernel(SOURCE)],
  });
  const islands = await esbuild.context({
    ...common(dev),
    entryPoints: islandScripts(),
    alias: SHARED_JSX,
    outdir: join(outdir, 'js/islands'),
    format: 'iife',
  });
  const css = await esbuild.context({ ...styleOptions(dev), outdir: join(outdir, 'css') });
  const compilers = [js, lists, islands, css];
  return {
    async rebuild(filesToo = true) {
      await mkdir(outdir, { recursive: true });
      // Copying runs beside the compilers and into the same folder, so a public file must not have
      // the address of a built one: which of the two stayed would be a matter of chance. Without
      // `filesToo` this is `false`, which `Promise.all` lets through.
      const files = filesToo && cp(join(ROOT, 'public'), outdir, { recursive: true });
      const [pages, built] = await Promise.all([
        buildPages(outdir, dev, liveReload),
        Promise.all(compilers.map(compiler => compiler.rebuild())),
        files,
      ]);
      // Waits for both kinds of build, because a package may be in a page's inline script alone.
      await writeLicences(ROOT, outdir, [...pages, ...built.flatMap(({ metafile }) => metafile ?? [])]);
      // Comes after all other output has been written, the licence text included.
      index = await writeAssetIndex(outdir, index);
    },
    async close() {
      await Promise.all(compilers.map(compiler => compiler.dispose()));
    },
  };
}

export async function build(options: BuildOptions = {}): Promise<void> {
  const builder = await createBuilder(options);
  await builder.rebuild();
  await builder.close();
}

// True when Node was started with this script. Importing `build` or `createBuilder` elsewhere
// builds nothing by itself.
if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const started = performance.now();
  await build({ dev: process.argv.includes('--dev') });
  console.log(`Built in ${Math.round(performance.now() - started)} ms`);
}
