import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { zipSync } from 'fflate';
import { Refusal, Reply } from '../exchange';
import type { Server } from '../server';
import { staticFile } from '../static-files';

const SHELL = { version_name: '1.3.6', version_code: 400, min_supported_code: 0 };
const STORES = ['tencent', 'oppo', 'vivo', 'honor', 'huawei', 'xiaomi'];
const BUNDLE = 'app/mobile/native';

interface AssetIndex {
  revision: string;
  assets: { url: string; size: number; sha256: string }[];
}

/** Versions of the app and its files: what a phone asks to learn whether it is behind. */
export function updateRoutes({ on, dist }: Server): void {
  const index = async (): Promise<AssetIndex> =>
    JSON.parse(
      await readFile(join(dist, 'asset-index.json'), 'utf8').catch(() => '{"revision":"","assets":[]}'),
    );

  on.get('version_lumora.php', async ({ origin }) => {
    const { revision } = await index();
    return {
      success: true,
      ...SHELL,
      ota_revision: revision,
      release_channel: 'stable',
      stable_version_name: SHELL.version_name,
      stable_ota_revision: revision,
      apk_url: `${origin}/lumora/lumora.apk`,
      apk_url_oss: '',
      apk_filename: 'lumora.apk',
      apk_vendors_oss: {},
      download_page: `${origin}/lumora/download/`,
    };
  });

  on.get('api/native-ota-manifest.php', async ({ origin }) => {
    const { revision, assets } = await index();
    if (!revision) throw new Refusal('没有可用的更新');
    return {
      success: true,
      revision,
      files: assets.map(({ url, size, sha256 }) => ({ path: url, size, hash: sha256, v: revision })),
      bundle_base: `${origin}/lumora/${BUNDLE}/`,
      min_shell_code: 0,
    };
  });

  on.get(`${BUNDLE}/*`, exchange => staticFile(dist, exchange.rest, exchange));

  const note = Buffer.from('The sample server has no real package.\n');
  for (const name of ['lumora', ...STORES.map(store => `lumora-${store}`)]) {
    const type = 'application/vnd.android.package-archive';
    on.get(
      `${name}.apk`,
      () =>
        new Reply(Buffer.from(zipSync({ 'README.txt': note }, { level: 0, mtime: '2020-01-01' })), { type }),
    );
  }
}
