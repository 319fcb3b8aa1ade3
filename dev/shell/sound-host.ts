import { SHELL_HEADER } from '../server/audio-host';
import { standIn } from './addresses';

/** Lets the page ask for sounds as an app does, and its own audio elements play them. */
export function reachSoundHost(page: Window & typeof globalThis): void {
  const { fetch, HTMLMediaElement, Request } = page;
  page.fetch = (input, init) => {
    const request = new Request(input, init);
    if (request.url.startsWith(page.location.origin)) request.headers.set(SHELL_HEADER, '1');
    return fetch(request);
  };
  const source = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'src')!;
  Object.defineProperty(HTMLMediaElement.prototype, 'src', {
    ...source,
    set(url: string) {
      source.set!.call(this, standIn(String(url)));
    },
  });
}
