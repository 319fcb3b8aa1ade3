/** Small copies of avatars, so that faces show without a network. */
import { isPlainObject } from '../kernel/is-plain-object';
import { createSharedRuns } from '../kernel/request/shared-runs';
import { readJson, writeJson } from '../kernel/storage/storage';
import { whenIdle } from '../kernel/when-idle';

type Copies = Record<string, { base64?: unknown; timestamp?: number } | null>;

const MAX_AVATAR_COUNT = 100;
const MAX_AGE_MS = 7 * 24 * 3_600_000;
const QUALITY = 0.8;
const IDLE_LIMIT_MS = 1000;
/** Three times the largest size at which an avatar is shown. */
const SIDE = 144;

const storageKey = (user: number) => `avatarCache_v1_${user}`;
const capture = createSharedRuns<void>();
/** They are made one by one, while nothing else is to be done. */
let lastCopy = Promise.resolve();

/** Reads the copies once. The answer tells what to show for an avatar, and has a missing copy made. */
export function avatarSources(user: number): (avatar: string) => string {
  const copies = readCopies(user);
  // Copies of more would only push one another out.
  let room = MAX_AVATAR_COUNT;
  return avatar => {
    room--;
    const url = window.AvatarHelper!.getValidAvatarUrl(avatar);
    const copy = copies[url]?.base64;
    if (typeof copy === 'string') return copy;
    // A canvas gives no picture of another origin back.
    if (room >= 0 && url.startsWith(`${location.origin}/`) && url !== window.AvatarHelper!.DEFAULT_AVATAR)
      void capture(`${user} ${url}`, () => (lastCopy = lastCopy.then(() => cacheAvatar(user, url))));
    return url;
  };
}

/** Avatars in the host that don't load give way to the default one. */
export function mendBrokenAvatars(host: HTMLElement): void {
  const mend = ({ target }: Event) => {
    const { DEFAULT_AVATAR } = window.AvatarHelper!;
    if (target instanceof HTMLImageElement && target.matches('.user-avatar > *, .message-avatar > *'))
      if (target.src !== DEFAULT_AVATAR) target.src = DEFAULT_AVATAR;
  };
  host.addEventListener('error', mend, true);
}

async function cacheAvatar(user: number, url: string): Promise<void> {
  await whenIdle(IDLE_LIMIT_MS, IDLE_LIMIT_MS);
  // Without a copy the picture is shown from its address.
  const base64 = await imageUrlToBase64(url).catch(() => '');
  if (!base64) return;
  const newest = Object.entries(readCopies(user))
    .sort(([, a], [, b]) => b!.timestamp! - a!.timestamp!)
    .slice(0, MAX_AVATAR_COUNT - 1);
  const avatars = { ...Object.fromEntries(newest), [url]: { base64, timestamp: Date.now() } };
  writeJson(storageKey(user), { userId: user, avatars, lastUpdateTime: Date.now() });
}

function readCopies(user: number): Copies {
  const { avatars } = readJson<{ avatars?: Copies }>(storageKey(user), {}, isPlainObject);
  return Object.fromEntries(
    Object.entries(avatars ?? {}).filter(([, copy]) => Date.now() - (copy?.timestamp ?? 0) < MAX_AGE_MS),
  );
}

async function imageUrlToBase64(url: string): Promise<string> {
  const image = new Image();
  image.src = url;
  await image.decode();
  const scale = SIDE / Math.min(image.width, image.height);
  const [width, height] = [image.width * scale, image.height * scale];
  const canvas = Object.assign(document.createElement('canvas'), { width: SIDE, height: SIDE });
  const pen = canvas.getContext('2d')!;
  // What is transparent would turn black in a JPEG.
  pen.fillStyle = '#fff';
  pen.fillRect(0, 0, SIDE, SIDE);
  pen.drawImage(image, (SIDE - width) / 2, (SIDE - height) / 2, width, height);
  return canvas.toDataURL('image/jpeg', QUALITY);
}
