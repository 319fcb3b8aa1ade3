/** What the recommend page loads first: the works and the row for the user, then the strips, two at a time. */
import { whenIdle } from '../kernel/when-idle';
import type { Home } from './home-state';

const IDLE_LIMIT_MS = 800;
const STRIPS_AT_ONCE = 2;

/** Runs the loads in order, at most so many at a time. */
export async function runSome(loads: (() => Promise<unknown>)[], atOnce: number): Promise<void> {
  const waiting = [...loads];
  const work = async () => {
    for (let load = waiting.shift(); load; load = waiting.shift()) await load();
  };
  await Promise.all(Array.from({ length: atOnce }, work));
}

async function loadStrips({ strips, guji }: Home): Promise<void> {
  await whenIdle(IDLE_LIMIT_MS, 1);
  const loads = [
    () => strips.load('tingdan'),
    guji.loadHomeGujiRec,
    () => strips.load('author'),
    strips.loadGroups,
  ];
  await runSome(loads, STRIPS_AT_ONCE);
}

/** Settles with the recommendations. */
export async function loadRecommendPage(home: Home): Promise<void> {
  const works = home.state.loaded.recommend ? null : home.feed.loadNext();
  void home.forYou.load();
  void loadStrips(home);
  await works;
}

/** Settles with the new recommendations. */
export function refreshRecommendPage(home: Home): Promise<void> {
  void home.forYou.load();
  void loadStrips(home);
  return home.feed.refresh();
}
