/*
 * Holds the listening lists in one array, in order of creation, and tells whose they are by the
 * owner. The first data joins one list for each list of the catalogue to the members' samples,
 * which are numbered after them. Lookups hand out the stored objects, so changing one changes the
 * data.
 */
import { FIRST_PLAYLISTS } from '../../library/members';
import type { Account, Accounts } from '../accounts';
import type { Store } from '../store';
import type { Library } from './library';

export interface Playlist {
  id: number;
  /** Account id. */
  owner: number;
  name: string;
  intro: string;
  works: number[];
  /** Accounts that have favourited it. */
  keptBy: number[];
}

/** The member whose name stands on the editors' lists. */
const EDITOR = 3;

/** Listening lists: those of the editors, with the ids of the catalogue, and those of the members. */
export class Playlists {
  private readonly data: { lists: Playlist[] };

  constructor(store: Store, accounts: Accounts, library: Library) {
    this.data = store.part('playlists', () => {
      // Works take the order of library.newest, not of the catalogue. keptBy gets the last 4 to 22
      // accounts, as far as there are so many: id 1 gives 4 + 7 = 11, id 3 gives 4 + 21 % 19 = 6.
      const editors = library.catalogue.list.map(
        ({ id, name, intro, works }): Playlist => ({
          id,
          owner: EDITOR,
          name,
          intro,
          works: library.newest.filter(work => works.includes(work)).map(work => work.id),
          keptBy: accounts.all.slice(-4 - ((id * 7) % 19)).map(account => account.id),
        }),
      );
      const members = FIRST_PLAYLISTS.map(
        ({ by, name, works, keptBy }, index): Playlist => ({
          id: editors.length + index + 1,
          owner: accounts.byName(by)!.id,
          name,
          intro: '',
          works: works.map(title => library.titled(title).id),
          keptBy,
        }),
      );
      return { lists: [...editors, ...members] };
    });
  }

  get all(): readonly Playlist[] {
    return this.data.lists;
  }

  get editors(): Playlist[] {
    return this.data.lists.filter(list => list.owner === EDITOR);
  }

  byId(id: number): Playlist | undefined {
    return this.data.lists.find(list => list.id === id);
  }

  /** The newest first. */
  madeBy({ id }: Account): Playlist[] {
    return this.data.lists.filter(list => list.owner === id).reverse();
  }

  keptBy({ id }: Account): Playlist[] {
    // The order is that of creation, not of when the account kept them. filter's new array lets
    // reverse leave the stored one alone.
    return this.data.lists.filter(list => list.keptBy.includes(id)).reverse();
  }

  create({ id: owner }: Account, name: string, works: number[]): Playlist {
    // One above the highest id, so 9 gives 10. The 0 covers an empty store of lists, where
    // Math.max alone would return -Infinity.
    const id = Math.max(0, ...this.data.lists.map(list => list.id)) + 1;
    const list = { id, owner, name, intro: '', works, keptBy: [] };
    this.data.lists.push(list);
    return list;
  }
}
