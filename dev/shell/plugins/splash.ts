/*
 * Shows and hides the splash through the phone's state; with `autoHide` it goes by itself after
 * three seconds.
 */
import type { MakePlugin } from '../context';

const AUTO_HIDE_MS = 3000;

export const splash: MakePlugin<'Splash'> = ({ phone, natives }) => ({
  async show({ autoHide, fadeMs }) {
    phone.change({ splash: true, splashFadeMs: fadeMs });
    if (autoHide) natives.setTimeout(() => phone.change({ splash: false }), AUTO_HIDE_MS);
  },
  async hide({ fadeMs }) {
    phone.change({ splash: false, splashFadeMs: fadeMs });
  },
});
