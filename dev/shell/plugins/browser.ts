/*
 * Opens an address by having the phone leave for it.
 */
import type { MakePlugin } from '../context';

export const browser: MakePlugin<'Browser'> = ({ phone }) => ({
  async open({ url }) {
    phone.leave(url);
  },
});
