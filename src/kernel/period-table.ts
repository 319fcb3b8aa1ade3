/** The repeating timers of the long-period jobs. They rest while the page is hidden. */
export interface PeriodTable {
  /** Arms the job's timer. Gives its handle, or 0 while the page is hidden: then the job starts when it shows. */
  every(key: PeriodKey, job?: () => void): number;
  stop(key: PeriodKey): void;
  /**
   * In milliseconds; 0 for a key that the table doesn't have.
   */
  periodOf(key: string): number;
  armed(key: string): 0 | 1;
}

declare global {
  interface Window {
    LmrCycleTable?: PeriodTable;
  }
}

const PERIODS = {
  'social.unread': 30_000,
  'behavior.play': 15_000,
  'behavior.global': 15_000,
  'presence.poll': 10_000,
  'ota.poll': 120_000,
  'ota.apkPrompt': 30_000,
} as const;

export type PeriodKey = keyof typeof PERIODS;

const KEYS = Object.keys(PERIODS) as PeriodKey[];

export function createPeriodTable(): PeriodTable {
  // What shall run. It outlasts a hidden page, while `timers` holds only what is ticking now.
  const jobs = new Map<PeriodKey, () => void>();
  const timers = new Map<PeriodKey, number>();

  function arm(key: PeriodKey): number {
    if (!KEYS.includes(key)) throw new Error(`周期表没有 key：${key}`);
    const running = timers.get(key);
    // A running timer keeps its rhythm; asking again doesn't put off the next tick.
    if (running) return running;
    if (document.hidden) return 0;
    // The job is looked up at each tick, so a replaced one takes effect without a new timer.
    const timer = window.setInterval(() => jobs.get(key)?.(), PERIODS[key]);
    timers.set(key, timer);
    return timer;
  }

  // Leaves the job in place, so that `arm` can start it again when the page shows.
  function rest(key: PeriodKey): void {
    clearInterval(timers.get(key));
    timers.delete(key);
  }

  document.addEventListener('visibilitychange', () => {
    if (document.hidden) KEYS.forEach(rest);
    else KEYS.filter(key => jobs.has(key)).forEach(arm);
  });

  return {
    every(key, job) {
      // An unknown key is not stored; `arm` then throws for it.
      if (job && KEYS.includes(key)) jobs.set(key, job);
      return arm(key);
    },
    stop(key) {
      rest(key);
      // Without this the next showing of the page would arm the key again.
      jobs.delete(key);
    },
    periodOf: key => (KEYS.includes(key as PeriodKey) ? PERIODS[key as PeriodKey] : 0),
    armed: key => (timers.has(key as PeriodKey) ? 1 : 0),
  };
}

export function installPeriodTable(): void {
  window.LmrCycleTable = createPeriodTable();
}
