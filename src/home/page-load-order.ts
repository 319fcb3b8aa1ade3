/** What the recommend page loads first: the works and the row for the user, then the strips, two at a time. */
import { inParallel } from '../kernel/request/in-parallel';
import { whenIdle } from '../kernel/when-idle';
import type { Home } from './home-state';

const IDLE_LIMIT_MS = 800;
const STRIPS_AT_ONCE = 2;

async function loadStrips({ strips, guji }: Home): Promise<void> {
  await whenIdle(IDLE_LIMIT_MS, 1);
  const loads = [
    () => strips.load('tingdan'),
    guji.loadHomeGujiRec,
    () => strips.load('author'),
    strips.loadGroups,
  ];
  await inParallel(loads, STRIPS_AT_ONCE, load => load());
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
