/*
 * Turns whatever stands for an avatar into an address that can be shown, and swaps in the default
 * picture when that address fails to load. Images created here and images already on the page get
 * the same error handler, set before any new address so that no failure is missed. Preloading
 * needs no element on the page: it tries the address in a detached image and then the default.
 * Other scripts reach all this through `window.AvatarHelper` once the install function has run.
 */
import { avatarUrl, DEFAULT_AVATAR } from '../kernel/assets/media-address';

interface AvatarOptions {
  className?: string;
  /** In pixels. */
  size?: number;
  rounded?: boolean;
}

/** Pictures of people, with the default one where theirs is missing or broken. */
export interface AvatarHelper {
  getValidAvatarUrl(avatar: unknown): string;
  createAvatarElement(avatar: unknown, altText?: string, options?: AvatarOptions): HTMLImageElement;
  /** Mends the avatars that are on the page. */
  updateAllAvatars(selector?: string): void;
  /** The address that has loaded. */
  preloadAvatar(avatar: unknown): Promise<string>;
  DEFAULT_AVATAR: string;
}

declare global {
  interface Window {
    AvatarHelper?: AvatarHelper;
  }
}

/** Stock pictures on the server that stand for "none". */
const PLACEHOLDERS = ['sample_ava.png'];

function getValidAvatarUrl(avatar: unknown): string {
  const url = avatarUrl(avatar);
  // The name may stand anywhere in the address, so a folder before it or a query after it makes no
  // difference.
  return PLACEHOLDERS.some(name => url.includes(name)) ? DEFAULT_AVATAR : url;
}

function fallBackOnce(image: HTMLImageElement): void {
  image.onerror = () => {
    // Cleared first: if the default picture fails too, its error would otherwise set it again
    // without end.
    image.onerror = null;
    image.src = DEFAULT_AVATAR;
  };
}

function createAvatarElement(
  avatar: unknown,
  altText = '用户头像',
  { className = '', size = 40, rounded = true }: AvatarOptions = {},
): HTMLImageElement {
  const image = new Image(size, size);
  image.alt = altText;
  if (className) image.className = className;
  Object.assign(image.style, { width: `${size}px`, height: `${size}px`, objectFit: 'cover' });
  if (rounded) image.style.borderRadius = '50%';
  fallBackOnce(image);
  image.src = getValidAvatarUrl(avatar);
  return image;
}

function updateAllAvatars(selector = 'img[src*="avatar"]'): void {
  for (const image of document.querySelectorAll<HTMLImageElement>(selector)) {
    fallBackOnce(image);
    const url = getValidAvatarUrl(image.src);
    if (image.src !== url) image.src = url;
  }
}

function load(url: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(url);
    image.onerror = () => reject(new Error('无法加载头像'));
    image.src = url;
  });
}

export function installAvatarHelper(): void {
  window.AvatarHelper = {
    getValidAvatarUrl,
    createAvatarElement,
    updateAllAvatars,
    // The result may be the default's address. The promise rejects when the default fails as well.
    preloadAvatar: avatar => load(getValidAvatarUrl(avatar)).catch(() => load(DEFAULT_AVATAR)),
    DEFAULT_AVATAR,
  };
}
