/*
 * Decides whether the packaged app or an updated copy in the data folder starts, and unpacks new
 * archives into that folder. A copy counts when its page and its manifest can both be read, and it
 * wins when its revision is not below the package's. The start waits for serveCopies before the
 * page moves to a copy, because a copy's files come from the data folder. getEntry applies the
 * same two revision readers to the place the page is running from.
 */
import { unzipSync } from 'fflate';
import { sha256Hex } from '../../../src/kernel/text/sha256';
import { INDEX_FILE, isSafePath, MANIFEST_FILE, PAGE_FILE } from '../../../src/updates/bundle-files';
import { isRunningFromOtaDir } from '../../../src/updates/places';
import { revNum } from '../../../src/updates/revision';
import type { MakePlugin } from '../context';
import { readFile, serveCopies, writeFile } from '../data-folder';

const NO_ANIMATION = { splashGifN: 0, splashGifDone: 1, splashGifOn: 0, splashGifAsset: '' } as const;
const PACKAGE = '/lumora';
const COPY = 'lumora-ota/current';

/** Null when there is no copy that could start. */
async function copyRevision(): Promise<number | null> {
  // The page is read just to prove that it is there: a manifest without its page counts as no
  // copy.
  try {
    await readFile(`${COPY}/${PAGE_FILE}`);
    return revNum(JSON.parse(await (await readFile(`${COPY}/${MANIFEST_FILE}`)).text()).revision);
  } catch {
    return null;
  }
}

function unpack(archive: Uint8Array): [string, Uint8Array][] {
  try {
    // Archives may list folders as entries ending in a slash; these are dropped here and don't
    // count in `n`.
    return Object.entries(unzipSync(archive)).filter(([path]) => !path.endsWith('/'));
  } catch {
    throw new Error('unzip: not an archive');
  }
}

export const boot: MakePlugin<'LumoraBoot'> = ({ phone, natives }) => {
  async function packageRevision(): Promise<number> {
    return revNum((await (await natives.fetch(`${PACKAGE}/${INDEX_FILE}`)).json()).revision);
  }

  return {
    async openLivingRoom() {
      const copy = await copyRevision();
      // A tie goes to the copy: 12 against 12 starts the copy, 11 against 12 the package.
      const isCopyInUse = copy !== null && copy >= (await packageRevision());
      if (isCopyInUse) await serveCopies();
      location.replace(`${isCopyInUse ? `/${COPY}` : PACKAGE}/${PAGE_FILE}`);
    },
    playSplashGif: async () => NO_ANIMATION,
    hideSplashGif: async () => NO_ANIMATION,
    getSplashGif: async () => NO_ANIMATION,
    async getBootClock() {
      const elapsedMs = Date.now() - phone.startedAt;
      return { elapsedMs, segs: `page:${Math.round(performance.now())}` };
    },
    async getEntry() {
      const source = isRunningFromOtaDir() ? 'ota' : 'apk';
      const revision = await (source === 'ota' ? copyRevision() : packageRevision());
      return { localPath: location.pathname, source, revision: String(revision) };
    },
    async unzipOtaZip({ zipPath, destDir, sha256, bytes }) {
      if (!zipPath) throw new Error('unzip: no archive named');
      const archive = new Uint8Array(await (await readFile(zipPath)).arrayBuffer());
      // The length is compared first, so an archive cut short is refused without being hashed.
      if (archive.length !== bytes || (await sha256Hex(archive)) !== sha256) throw new Error('hash mismatch');
      const files = unpack(archive);
      // All paths are checked before the first write, so one bad path means that nothing is
      // unpacked.
      if (!files.every(([path]) => isSafePath(path))) throw new Error('unzip: unsafe path');
      const writing = files.map(([path, content]) =>
        writeFile(`${destDir}/${path}`, new Blob([content.slice()])),
      );
      await Promise.all(writing).catch(() => Promise.reject(new Error('disk full')));
      return { n: files.length };
    },
  };
};
