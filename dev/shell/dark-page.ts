/*
 * Replaces the page's timers, animation frames and visibility with versions that follow the
 * phone's state. A callback that comes due while the phone sleeps is put into one shared map under
 * its timer or frame id. The watcher on the phone reports changes of visibility and, once the
 * phone is awake, starts what the map holds.
 */
import type { Phone } from './phone';

type Run = () => void;

/**
 * Makes the page stand still while the phone's screen is dark: what its timers and animation
 * frames would have run waits until the phone wakes, each interval once. Network answers and
 * what the shell tells still come through, as on a phone.
 */
export function darkenWith(page: Window & typeof globalThis, phone: Phone): void {
  const waiting = new Map<string, Run>();
  // Taken before they are replaced below; otherwise the new versions would call themselves.
  const { setTimeout, setInterval, clearTimeout, requestAnimationFrame, cancelAnimationFrame } = page;

  const guard = (run: Run, key: () => string) => () => {
    // An interval that comes due ten times in the dark overwrites its own entry and so runs once
    // on waking.
    if (phone.state.asleep) waiting.set(key(), run);
    else run();
  };
  const timer =
    (start: (run: TimerHandler, ms?: number) => number) =>
    (run: TimerHandler, ms?: number, ...args: unknown[]) => {
      if (typeof run !== 'function') return start.call(page, run, ms);
      // The key is a function because the id exists only after the timer has been started.
      const guarded = guard(
        () => run(...args),
        () => `timer ${id}`,
      );
      const id = start.call(page, guarded, ms);
      return id;
    };
  const clear = (id?: number) => {
    // A run that already waits here has left the browser's own list, so clearing the timer there
    // would not stop it.
    waiting.delete(`timer ${id}`);
    clearTimeout.call(page, id);
  };

  page.setTimeout = timer(setTimeout as never) as never;
  page.setInterval = timer(setInterval as never) as never;
  page.clearTimeout = clear as never;
  page.clearInterval = clear as never;
  page.requestAnimationFrame = run => {
    let at = 0;
    const id: number = requestAnimationFrame.call(page, time => {
      at = time;
      guarded();
    });
    const guarded = guard(
      () => run(at),
      () => `frame ${id}`,
    );
    return id;
  };
  page.cancelAnimationFrame = id => {
    waiting.delete(`frame ${id}`);
    cancelAnimationFrame.call(page, id);
  };

  const { document } = page;
  const isHidden = () => phone.state.asleep || phone.state.outside !== '';
  Object.defineProperties(document, {
    hidden: { configurable: true, get: isHidden },
    visibilityState: { configurable: true, get: () => (isHidden() ? 'hidden' : 'visible') },
  });

  let wasHidden = isHidden();
  const stopWatching = phone.watch(() => {
    if (isHidden() !== wasHidden) {
      wasHidden = isHidden();
      document.dispatchEvent(new page.Event('visibilitychange', { bubbles: true }));
    }
    if (phone.state.asleep || !waiting.size) return;
    const runs = [...waiting.values()];
    // Emptied before the runs start, so that the next change of the phone doesn't start them
    // again.
    waiting.clear();
    for (const run of runs) setTimeout.call(page, run, 0);
  });
  page.addEventListener('pagehide', stopWatching);
}
