import type { MakePlugin } from '../context';

/** The phone's clipboard. The browser's own is told too, where it allows that. */
export const clipboard: MakePlugin<'Clipboard'> = ({ phone }) => ({
  async read() {
    const outside = await navigator.clipboard?.readText().catch(() => '');
    return { value: outside || phone.clipboard };
  },
  async write({ text }) {
    phone.clipboard = text;
    await navigator.clipboard?.writeText(text).catch(() => {});
  },
});
