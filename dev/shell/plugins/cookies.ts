import type { MakePlugin } from '../context';

/** Only the page's own server can be given cookies here. */
function isOwn(url: string): boolean {
  return new URL(url, location.href).origin === location.origin;
}

export const cookies: MakePlugin<'Cookies'> = () => ({
  async set({ url, key, value, path }) {
    // biome-ignore lint/suspicious/noDocumentCookie: the asynchronous store can't set every path.
    if (isOwn(url)) document.cookie = `${key}=${value}; path=${path || '/'}`;
  },
  async remove({ url, key, path }) {
    // biome-ignore lint/suspicious/noDocumentCookie: see above.
    if (isOwn(url)) document.cookie = `${key}=; path=${path || '/'}; max-age=0`;
  },
});
