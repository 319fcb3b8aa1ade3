/*
 * Keeps two lists of directed pairs, follows and blocks, and answers questions about them by
 * scanning. Both change through one helper, which puts the latest pair in front. The lists do not
 * affect each other: blocking someone ends no follow.
 */
import { FIRST_MEMBER, MEMBERS } from '../../library/members';
import { type Exchange, Refusal } from '../exchange';
import { shuffled } from '../shuffle';
import type { Store } from '../store';

/** Pairs of account ids: the first follows, or has blocked, the second. */
type Pair = [from: number, to: number];

const FOLLOWED_AT_FIRST = 6;

/** Who follows whom, and who wants no word from whom. */
export class Relations {
  private readonly data: { follows: Pair[]; blocks: Pair[] };

  constructor(store: Store) {
    this.data = store.part('relations', () => ({ follows: firstFollows(), blocks: [] }));
  }

  followedBy(id: number): number[] {
    return this.data.follows.filter(([from]) => from === id).map(([, to]) => to);
  }

  followersOf(id: number): number[] {
    return this.data.follows.filter(([, to]) => to === id).map(([from]) => from);
  }

  follow(from: number, to: number, on: boolean): void {
    this.data.follows = changed(this.data.follows, [from, to], on);
  }

  /**
   * Direction counts: a block by one side says nothing about the other. needOpenEar therefore asks
   * with the recipient as `from`.
   */
  hasBlocked(from: number, to: number): boolean {
    return this.data.blocks.some(pair => pair[0] === from && pair[1] === to);
  }

  block(from: number, to: number, on: boolean): void {
    this.data.blocks = changed(this.data.blocks, [from, to], on);
  }

  /** Refuses a word from the user to someone who has blocked them. */
  needOpenEar(exchange: Exchange, to: number, what: string): void {
    if (this.hasBlocked(to, exchange.needUser().id)) throw new Refusal(`对方已拉黑你，无法${what}`);
  }
}

function changed(pairs: Pair[], [from, to]: Pair, on: boolean): Pair[] {
  // A pair is dropped only when both ids match. Following again thus moves the pair to the front
  // without doubling it, and ending a follow that never was changes nothing.
  const others = pairs.filter(pair => pair[0] !== from || pair[1] !== to);
  return on ? [[from, to], ...others] : others;
}

function firstFollows(): Pair[] {
  const all = Array.from({ length: FIRST_MEMBER - 1 + MEMBERS.length }, (_, index) => index + 1);
  // The member's own id goes out before the cut, so six others remain wherever there are enough
  // accounts.
  return all.flatMap(from =>
    shuffled(all, `follow ${from}`)
      .filter(to => to !== from)
      .slice(0, FOLLOWED_AT_FIRST)
      .map((to): Pair => [from, to]),
  );
}
