/*
 * Answers calls about the status bar, bundled fonts, notifications and outside addresses, mostly
 * by changing the phone's state.
 */
import { base64Of } from '../../../src/kernel/text/base64';
import type { MakePlugin } from '../context';
import { INSETS } from '../phone';

export const statusBar: MakePlugin<'LumoraStatusBar'> = ({ phone, natives }) => ({
  async overlay() {
    phone.change({ overlay: true });
    return INSETS;
  },
  async setLightIcons({ light }) {
    phone.change({ lightIcons: light });
  },
  async readBundledFont({ name }) {
    const font = await natives.fetch(`/lumora/fonts/${name}.ttf`);
    if (!font.ok) throw new Error(`No font ${name}`);
    return { b64: await base64Of(await font.blob()) };
  },
  notificationPermissionState: async () => ({ enabled: phone.state.notifications }),
  async openNotificationSettings() {
    // Opening the settings counts as flipping the switch there: each call turns the notifications
    // over.
    phone.change({ notifications: !phone.state.notifications });
  },
  async openExternalUrl({ url }) {
    // Asked before the address is added, or the first call would already find it. So the first
    // call answers `queued` and later ones `installing`.
    const isThere = phone.packages.has(url);
    phone.packages.add(url);
    phone.leave(url);
    return isThere ? { installing: true } : { queued: true };
  },
});
