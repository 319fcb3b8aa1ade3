/*
 * Lets a page follow the phone's online state: the flag is read live, open sockets are tracked,
 * and one watcher turns a change into closed sockets and an event.
 */
import type { Phone } from './phone';

/** What the page sees of the phone's network: the browser's own flag, its events, and broken sockets. */
export function cutOffWith(page: Window & typeof globalThis, phone: Phone): void {
  Object.defineProperty(page.navigator, 'onLine', { configurable: true, get: () => phone.state.online });

  const sockets = new Set<WebSocket>();
  const { WebSocket: Socket } = page;
  page.WebSocket = class extends Socket {
    constructor(url: string | URL, protocols?: string | string[]) {
      super(url, protocols);
      sockets.add(this);
      this.addEventListener('close', () => sockets.delete(this));
      if (!phone.state.online) this.close();
    }
  };

  let wasOnline = phone.state.online;
  const stopWatching = phone.watch(() => {
    // Watchers run on every change of the phone, so all but a flip of the flag is dropped.
    if (phone.state.online === wasOnline) return;
    wasOnline = phone.state.online;
    if (!wasOnline) for (const socket of sockets) socket.close();
    page.dispatchEvent(new page.Event(wasOnline ? 'online' : 'offline'));
  });
  // The phone outlives the page and would go on calling its watcher.
  page.addEventListener('pagehide', stopWatching);
}
