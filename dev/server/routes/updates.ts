/*
 * Tells a phone which app version and bundle revision are current, serves the bundle's files and
 * turns the beta release into the stable one. Staff get the beta line and everyone else the stable
 * one, and a line without a release falls back to the bundle in `dist`. The promote route fills
 * `promotion` while it runs, and the progress route reads it from there.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { zipSync } from 'fflate';
import { INDEX_FILE } from '../../../src/updates/bundle-files';
import { OLDEST_SERVED, SHELLS } from '../../shell/builds';
import { isOwner, isStaff } from '../accounts';
import { type Exchange, Refusal, Reply } from '../exchange';
import { type Line, type Release, readLine, readRelease, writeLine } from '../releases';
import type { Server } from '../server';
import { staticFile } from '../static-files';

const { version, build } = SHELLS.newest;
const STORES = ['tencent', 'oppo', 'vivo', 'honor', 'huawei', 'xiaomi'];
const BUNDLE = 'app/mobile/native';
/** The stand-in shell only notes a package's address. */
const STORED_PACKAGE = 'https://files.lumora-listen.example/lumora.apk';

const lineOf = ({ user }: Exchange): Line => (isStaff(user) ? 'beta' : 'stable');

/** Versions of the app and its files: what a phone asks to learn whether it is behind. */
export function updateRoutes({ on, dist, releases, store }: Server): void {
  const settings = store.part('updates', () => ({ archive: false }));
  // Null while nothing is being promoted. The running promotion changes the object in place, so
  // its figures can be read from another request.
  let promotion: { token: string; done: number; total: number } | null = null;

  const published = async (line: Line) => (releases ? readLine(releases, line) : null);
  /** A line on which nothing was published carries the package's own bundle. */
  const bundleOf = async (line: Line) => (await published(line)) ?? readRelease(join(dist, INDEX_FILE));
  // Empty when the line has no release and `dist` has no bundle either.
  const revisionOf = async (line: Line) => (await bundleOf(line))?.revision ?? '';

  on.get('version_lumora.php', async exchange => ({
    success: true,
    version_name: version,
    version_code: Number(build),
    min_supported_code: OLDEST_SERVED,
    ota_revision: await revisionOf(lineOf(exchange)),
    release_channel: lineOf(exchange),
    beta_version_name: version,
    beta_ota_revision: await revisionOf('beta'),
    stable_version_name: version,
    stable_ota_revision: await revisionOf('stable'),
    apk_url: `${exchange.origin}/lumora/lumora.apk`,
    apk_url_oss: exchange.query.has('apk_code') ? STORED_PACKAGE : '',
    apk_filename: 'lumora.apk',
    apk_vendors_oss: {},
    download_page: `${exchange.origin}/lumora/download/`,
  }));

  on.get('api/native-ota-manifest.php', async exchange => {
    // This header value leads to the beta bundle, whoever is asking.
    const isForNewest = exchange.headers['x-lmr-channel'] === 'latest';
    const bundle = await bundleOf(isForNewest ? 'beta' : lineOf(exchange));
    if (!bundle) throw new Refusal('没有可用的更新');
    // A bundle with an archive checksum counts as published and lives in its revision's folder.
    // One without it is fetched from "package".
    const isPublished = Boolean(bundle.zip_sha256);
    const base = `${exchange.origin}/lumora/${BUNDLE}/${isPublished ? bundle.revision : 'package'}`;
    // While an archive is on offer, no file is fetched singly.
    const zip_url = isPublished && settings.archive ? `${base}.zip` : '';
    // The order of the spread matters: a `min_shell_code` in the bundle replaces the 0, while the
    // two addresses after it replace whatever the bundle holds.
    return { success: true, min_shell_code: 0, ...bundle, bundle_base: `${base}/`, zip_url };
  });

  on.get(`${BUNDLE}/*`, exchange => (releases ? staticFile(releases, exchange.rest, exchange) : null));
  // Must be registered after the wider pattern above, because later routes win. The other way
  // round, package files would be looked for among the releases.
  on.get(`${BUNDLE}/package/*`, exchange => staticFile(dist, exchange.rest, exchange));

  on.any('dev/updates', ({ query }) => {
    // Without `archive` in the query the setting stays as it is and is only reported.
    if (query.has('archive')) settings.archive = query.flag('archive');
    return { success: true, ...settings };
  });

  /** Both lines share a revision's folder, so all there is to do is to see that it is whole. */
  async function promote(
    folder: string,
    beta: Release,
    progress: { done: number; total: number },
  ): Promise<void> {
    // The total is in bytes and is known before the first file is read, so a phone can show a
    // share from the start.
    progress.total = beta.files.reduce((sum, row) => sum + row.size, 0);
    for (const { path, size } of beta.files) {
      // An unreadable file becomes null and then fails the size check like one of the wrong
      // length. Only sizes are compared, not contents.
      const content = await readFile(join(folder, beta.revision, path)).catch(() => null);
      if (content?.length !== size) throw new Refusal('内测版的文件不完整', { ...progress });
      progress.done += size;
    }
    // Comes last, so an incomplete beta leaves the stable line untouched.
    await writeLine(folder, 'stable', beta);
  }

  on.post('api/release-promote.php', async ({ body, needUser }) => {
    if (!isOwner(needUser())) throw new Refusal('仅站长可转正式版');
    const token = body.text('token');
    if (!/^[0-9a-f]{32}$/.test(token)) throw new Refusal('请求无效');
    // Nothing is awaited between this check and the assignment below, so two requests cannot both
    // get through.
    if (promotion) throw new Refusal('正在转正式版，请稍候');
    promotion = { token, done: 0, total: 0 };
    try {
      const beta = await published('beta');
      if (!releases || !beta) throw new Refusal('内测线还没有新版本');
      await promote(releases, beta, promotion);
      const { done, total } = promotion;
      return { success: true, done, total, stable_version_name: version, stable_ota_revision: beta.revision };
    } finally {
      // Runs after a refusal too; otherwise one failed try would block all later ones.
      promotion = null;
    }
  });

  on.get('api/release-promote-progress.php', ({ query }) => {
    // Only the token that started the running promotion sees its figures. Any other, or one whose
    // run has ended, gets 0 of 0.
    const { done = 0, total = 0 } = promotion?.token === query.text('token') ? promotion : {};
    return { success: true, done, total };
  });

  // Packed once at start and shared by all package names, such as "lumora.apk" and
  // "lumora-oppo.apk".
  const note = zipSync({ 'README.txt': Buffer.from('The sample server has no real package.\n') });
  for (const name of ['lumora', ...STORES.map(shop => `lumora-${shop}`)]) {
    on.get(`${name}.apk`, () => new Reply(note, { type: 'application/vnd.android.package-archive' }));
  }
}
