import { onceHistoryRests } from './history-steps';

/** What the link led to has been closed: a reload no longer leads back to it. `name` is that of its parameter. */
export function leaveLink(name: 'id' | 'video'): void {
  onceHistoryRests(() => {
    const address = new URL(location.href);
    if (!address.searchParams.has(name)) return;
    address.searchParams.delete(name);
    history.replaceState(history.state, '', address);
  });
}
