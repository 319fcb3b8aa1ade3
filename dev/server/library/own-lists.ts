import { FIRST_LISTS } from '../../library/members';
import type { Account } from '../accounts';
import type { Store } from '../store';
import type { Library } from './library';

/** What a member has played and kept: work ids, the newest first. */
export interface OwnLists {
  history: number[];
  favourites: number[];
}

export class AllOwnLists {
  private readonly data: Record<number, OwnLists>;

  constructor(
    store: Store,
    private readonly library: Library,
  ) {
    this.data = store.part('ownLists', () => ({}));
  }

  of({ id }: Pick<Account, 'id'>): OwnLists {
    return (this.data[id] ??= this.first(id));
  }

  /** The sample accounts start with a library of their own. */
  private first(userId: number): OwnLists {
    const { history = [], favourites = [] } = FIRST_LISTS[userId] ?? {};
    const ids = (titles: string[]) => titles.map(title => this.library.titled(title).id);
    return { history: ids(history), favourites: ids(favourites) };
  }
}

/** `ids` with `id` at its head, once. */
export function putFirst(ids: number[], id: number): number[] {
  return [id, ...ids.filter(other => other !== id)];
}
