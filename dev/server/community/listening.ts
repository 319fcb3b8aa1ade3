import type { Accounts } from '../accounts';
import type { Library } from '../library/library';
import { seededRandom } from '../shuffle';
import type { Store } from '../store';
import { hoursAgo } from '../times';

/** How long a member heard a work on one day. */
export interface Heard {
  userId: number;
  workId: number;
  /** YYYY-MM-DD */
  day: string;
  seconds: number;
}

const SAMPLE_DAYS = 40;
const RANGES = new Map([
  ['today', 1],
  ['7d', 7],
  ['30d', 30],
]);

/** What was heard, by member, work and day. */
export class Listening {
  private readonly data: { heard: Heard[] };

  constructor(store: Store, accounts: Accounts, library: Library) {
    this.data = store.part('listening', () => ({
      heard: accounts.all.flatMap(({ id }) => sampleDays(id, library)),
    }));
  }

  add(userId: number, workId: number, seconds: number): void {
    const day = dayBefore(0);
    const same = this.data.heard.find(
      entry => entry.userId === userId && entry.workId === workId && entry.day === day,
    );
    if (same) same.seconds += seconds;
    else this.data.heard.push({ userId, workId, day, seconds });
  }

  /** `range` is "today", "7d" or "30d"; anything else means all days. */
  in(range: string): Heard[] {
    const days = RANGES.get(range);
    const from = days ? dayBefore(days - 1) : '';
    return this.data.heard.filter(({ day }) => day >= from);
  }

  of(userId: number, range = 'all'): Heard[] {
    return this.in(range).filter(entry => entry.userId === userId);
  }
}

export function sum(heard: Heard[]): number {
  return heard.reduce((total, { seconds }) => total + seconds, 0);
}

/** Seconds by a key of their entry, the longest first. */
export function sumBy<K>(heard: Heard[], keyOf: (entry: Heard) => K): [key: K, seconds: number][] {
  const totals = new Map<K, number>();
  for (const entry of heard) totals.set(keyOf(entry), (totals.get(keyOf(entry)) ?? 0) + entry.seconds);
  return [...totals].sort((a, b) => b[1] - a[1]);
}

function dayBefore(days: number): string {
  return hoursAgo(days * 24).slice(0, 10);
}

/** A work on two days of three, often heard more than once. */
function sampleDays(userId: number, library: Library): Heard[] {
  const random = seededRandom(`listening ${userId}`);
  const days = Array.from({ length: SAMPLE_DAYS }, (_, days) => dayBefore(days));
  return days
    .filter(() => random() < 0.66)
    .map(day => {
      const work = library.newest[Math.floor(random() * 40)]!;
      const times = 1 + Math.floor(random() * 12);
      return { userId, workId: work.id, day, seconds: library.seconds(work.id) * times };
    });
}
