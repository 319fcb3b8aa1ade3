/** A store of the phone, kept beside the page's own storage and untouched by `localStorage.clear` of the app. */
export function keptValues(name: string) {
  const store = caches.open(name.replace(':', ''));
  const address = (key: string) => `/${encodeURIComponent(key)}`;
  return {
    async get({ key }: { key: string }) {
      const found = await (await store).match(address(key));
      return { value: found ? await found.text() : null };
    },
    async set({ key, value }: { key: string; value: string }) {
      await (await store).put(address(key), new Response(value));
    },
    async remove({ key }: { key: string }) {
      await (await store).delete(address(key));
    },
  };
}
