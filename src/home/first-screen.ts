/** The upper end of the recommend page while it fills: where its blocks will stand, and which have settled. */
import { neededElement } from '../kernel/element';
import { probe } from '../kernel/probe';

/** All that the first screen holds. What is revealed together, `first-paint-gate.ts` lists by other names. */
const MODULES = ['slide', 'tingdan', 'guji', 'author', 'foryou', 'grid'] as const;
export type HomeModule = (typeof MODULES)[number];

export interface FirstScreen {
  /** The part has painted, or has found that it has nothing to paint. */
  settle(module: HomeModule): void;
  isSettled(): boolean;
  /** From then on each row below has its place too, so that none moves when another comes. */
  placed: Promise<void>;
}

/** Blocks that stand above the others. While they are empty their style draws cards. */
export const PLACES: [HomeModule, string][] = [
  ['slide', 'home-slideshow'],
  ['tingdan', 'home-tingdan-rec'],
  ['guji', 'home-guji-rec'],
  ['author', 'home-author-rec'],
];

export function createFirstScreen(): FirstScreen {
  const places = PLACES.map(([module, id]) => ({ module, block: neededElement(id) }));
  const settled = new Set<HomeModule>();

  let tellPlaced = () => {};
  const placed = new Promise<void>(resolve => (tellPlaced = resolve));

  /** Whatever shows first doesn't have to move when the others come. */
  function keepPlaces(first: HomeModule): void {
    for (const { module, block } of places) if (module !== first) block.hidden = false;
    window.LmrHomeLaneHold?.ready('places', () => {});
    tellPlaced();
  }

  const isSettled = () => settled.size === MODULES.length;

  return {
    settle(module) {
      if (!settled.size) keepPlaces(module);
      settled.add(module);
      if (isSettled()) {
        const all = Object.fromEntries(MODULES.map(name => [name, 1]));
        probe('home.mods.ready', { reason: 'all', key: 'six', ...all, n: MODULES.length });
      }
      window.LumoraNativeApp?.pingHomeReady();
    },
    isSettled,
    placed,
  };
}
