import { HOME_PICKS } from '../../library/shelves';
import type { Store } from '../store';
import type { Catalogue, Kind } from './catalogue';

/** Ids of what the home page recommends, by kind and in order. Staff change it. */
export class HomePicks {
  private readonly ids: Record<string, number[]>;

  constructor(store: Store, catalogue: Catalogue) {
    this.ids = store.part('homePicks', () =>
      Object.fromEntries(
        Object.entries(HOME_PICKS).map(([kind, names]) => [
          kind,
          names.map(name => catalogue[kind as Kind].find(entity => entity.name === name)!.id),
        ]),
      ),
    );
  }

  of(kind: Kind): readonly number[] {
    return this.ids[kind] ?? [];
  }

  /** The newest recommendation stands first. */
  set(kind: Kind, id: number, picked: boolean): void {
    const others = this.of(kind).filter(other => other !== id);
    this.ids[kind] = picked ? [id, ...others] : others;
  }
}
