import { createLatest } from '../../kernel/request/latest';

/** Readers don't touch the screen. When it goes dark, the microphone closes in the middle of a line. */
export function createKeepAwake(): (isNeeded: boolean) => void {
  const asking = createLatest();
  let lock: WakeLockSentinel | null | undefined;
  let isNeeded = false;
  let isAsked = false;

  async function sync(): Promise<void> {
    // The browser takes it away from a page that is out of sight.
    const isWanted = isNeeded && !document.hidden;
    if (isWanted === isAsked) return;
    isAsked = isWanted;
    const current = asking.begin();
    void lock?.release();
    lock = null;
    if (!isWanted) return;
    // Refused when the battery is low: the reading goes on all the same.
    const granted = await navigator.wakeLock?.request('screen').catch(() => null);
    if (current()) lock = granted;
    else void granted?.release();
  }

  document.addEventListener('visibilitychange', () => void sync());
  return needed => {
    isNeeded = needed;
    void sync();
  };
}
