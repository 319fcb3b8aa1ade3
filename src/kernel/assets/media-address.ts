/** Where avatars and the pictures of moments lie, whatever form the server gives their names in. */
import { buildSettings } from '../build-settings';
import { decoded } from '../text/decoded';

declare global {
  interface Window {
    /** The full address of an avatar, never empty. */
    LmrSocialAvatar?: (raw: unknown) => string;
    /** The full address of a moment's or a comment's picture. */
    LmrSocialMediaUrl?: (raw: unknown) => string;
  }
}

export const AVATAR_ORIGIN = new URL(buildSettings.mediaBase, location.href).origin;
export const DEFAULT_AVATAR = `${AVATAR_ORIGIN}/avatar/default_ava.png`;

const ABSOLUTE = /^https?:\/\//i;

/** Empty also for an upload that was stored without a name, such as ".jpg". */
function fileNameOf(path: string): string {
  const name = path.split('?')[0]!.split('#')[0]!.split('/').pop()!;
  const file = decoded(name).trim();
  return /^\.[a-z\d]+$/i.test(file) ? '' : file;
}

export function avatarUrl(raw: unknown): string {
  const text = String(raw ?? '').trim();
  if (!text || text === 'null' || text === 'undefined') return DEFAULT_AVATAR;
  if (text.startsWith('//')) return `https:${text}`;
  if (ABSOLUTE.test(text)) return ownAvatar(text);
  const path = text.startsWith('/') ? text : `/avatar/${text.replace(/^avatar\//, '')}`;
  return fileNameOf(path) ? AVATAR_ORIGIN + path : DEFAULT_AVATAR;
}

/** An avatar that names another host has moved with all others; any other picture stays where it is. */
function ownAvatar(address: string): string {
  const pathname = pathOf(address);
  if (!pathname.startsWith('/avatar/')) return address;
  return fileNameOf(pathname) ? AVATAR_ORIGIN + pathname : DEFAULT_AVATAR;
}

function pathOf(address: string): string {
  try {
    return new URL(address).pathname;
  } catch {
    return '';
  }
}

export function mediaUrl(raw: unknown): string {
  const text = String(raw ?? '');
  if (text.startsWith('//')) return `https:${text}`;
  return text.startsWith('/') ? AVATAR_ORIGIN + text : text;
}

export function installMediaAddresses(): void {
  window.LmrSocialAvatar = avatarUrl;
  window.LmrSocialMediaUrl = mediaUrl;
}
