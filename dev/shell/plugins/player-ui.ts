/*
 * Joins the player screen's calls with storing skin files, saving documents and sound, and
 * sharing. Sharing has the phone leave with a name or address, while saving goes through the
 * browser's download.
 */
import { standIn } from '../addresses';
import type { MakePlugin } from '../context';
import { fromBase64, writeFile } from '../data-folder';
import { screenCalls } from '../screen/screen-calls';

/**
 * The object URL outlives the click by ten seconds, since revoking it at once could cut off a
 * download that is just starting.
 */
function keep(name: string, content: Blob): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 10_000);
}

/** The player screen, where the phone has one; sharing, exports and the skin disk. */
export const playerUi: MakePlugin<'LumoraPlayerUi'> = ({ phone, natives, screen }) => ({
  ...(screen && screenCalls(screen)),
  isAvailable: async () => ({ ok: Boolean(screen) }),
  skinEngine: async () => ({ engine: 1, disk: true }),
  async saveSkinFile({ id, path, base64 }) {
    await writeFile(`lumora-skins/${id}/${path}`, fromBase64(base64));
    return { ok: true };
  },
  async shareToWeChat({ url }) {
    phone.leave(`微信：${url}`);
  },
  async savePdf({ name, base64 }) {
    keep(name, fromBase64(base64));
  },
  async sharePdfToWeChat({ name }) {
    phone.leave(`微信：${name}`);
  },
  async exportAudio({ url, name, mode, headers }) {
    const sound = await natives.fetch(standIn(url), { headers });
    // Checked for both modes, so the phone doesn't leave for a sound that the server refused, and
    // no error page is saved as one.
    if (!sound.ok) throw new Error(`HTTP ${sound.status}`);
    if (mode === 'wechat') phone.leave(`微信：${name}`);
    else keep(name, await sound.blob());
  },
});
