/** Where a pack may come from. */
import { buildSettings } from '../../../kernel/build-settings';
import { probe } from '../../../kernel/probe';
import { siteBase } from './theme-manifest';

export const packHost = (url: string) => /:\/\/([^/]*)/.exec(url)?.[1] ?? '';

const isObjectStorage = (host: string) => host.toLowerCase().endsWith(`.${buildSettings.storageDomain}`);

export function packUrlOk(id: string, packUrl: string): boolean {
  try {
    const { origin, protocol, host, pathname } = new URL(packUrl);
    const site = new URL(siteBase());
    const path = `/skins/packs/${id}.zip`;
    const isSecure = protocol === 'https:';
    if (isSecure && isObjectStorage(host)) return pathname === path;
    const siteHosts = [site.host, buildSettings.mainHost, buildSettings.standaloneHost];
    // The API's own origin passes as it is: that of the development server has no certificate.
    const isSite = origin === site.origin || (isSecure && siteHosts.includes(host.replace(/^www\./, '')));
    return isSite && [path, site.pathname.replace(/\/$/, '') + path].includes(pathname);
  } catch {
    return false;
  }
}

/** Object storage, and the phone's own download, want an address that the server has signed. */
export async function resolveFetchUrl(id: string, packUrl: string, force: boolean): Promise<string> {
  const host = packHost(packUrl);
  if (packUrl.includes('?') || !(force || isObjectStorage(host))) return packUrl;
  const facts = { id, key: id, host, hasQuery: 0 };
  try {
    const response = await fetch(`${siteBase()}/api/skin-pack.php?id=${encodeURIComponent(id)}`);
    const answer = await response.json().catch(() => null);
    if (response.ok && answer?.ok === true && answer.url) return String(answer.url);
    probe('player-skin.pack', {
      reason: answer?.reason || 'oss-miss',
      ...facts,
      httpStatus: response.status,
    });
  } catch {
    // Told below.
  }
  probe('player-skin.pack', { reason: 'oss-miss', ...facts });
  throw new Error('oss-miss');
}
