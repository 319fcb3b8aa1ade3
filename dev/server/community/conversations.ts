/*
 * Keeps the letters between members, one conversation to a pair, in data taken from the store.
 * Writing finds or starts the conversation and adds the letter in one go, so none is ever empty,
 * which lastOf relies on. Sample letters pass through the same method and are backdated
 * afterwards. Unread counts are worked out from the letters, not stored.
 */
import { LETTERS } from '../../library/talk';
import type { Accounts } from '../accounts';
import type { Store } from '../store';
import { hoursAgo, now } from '../times';

export interface Letter {
  id: number;
  from: number;
  text: string;
  time: string;
  isRead: boolean;
}

/** All that two members have written to each other. */
export interface Conversation {
  id: number;
  between: [number, number];
  /** The oldest first. */
  letters: Letter[];
  /** When something was written or read. */
  changed: string;
}

export class Letters {
  private readonly data: { nextId: number; conversations: Conversation[] };

  constructor(store: Store, accounts: Accounts) {
    this.data = store.part('letters', () => ({ nextId: 1, conversations: [] }));
    // Ids already given out mean that the data is filled; going on would write the samples a
    // second time.
    if (this.data.nextId > 1) return;
    for (const { between, unread, lines } of LETTERS) {
      const [me, other] = [between[0], accounts.byName(between[1])!.id];
      for (const [who, hours, text] of lines) {
        const { conversation, letter } = this.write(
          who === 'me' ? me : other,
          who === 'me' ? other : me,
          text,
        );
        conversation.changed = letter.time = hoursAgo(hours);
        letter.isRead = true;
      }
      // With `unread` 0, slice(-0) would return every letter, hence the empty list; with 2 the
      // last two become unread again.
      for (const letter of unread ? this.between(me, other)!.letters.slice(-unread) : [])
        letter.isRead = false;
    }
  }

  /** The latest first. */
  of(userId: number): Conversation[] {
    // filter makes a new array, so the sort leaves the stored order alone.
    const own = this.data.conversations.filter(({ between }) => between.includes(userId));
    return own.sort((a, b) => (lastOf(a).time < lastOf(b).time ? 1 : -1));
  }

  between(one: number, other: number): Conversation | undefined {
    return this.data.conversations.find(({ between }) => between.includes(one) && between.includes(other));
  }

  write(from: number, to: number, text: string): { conversation: Conversation; letter: Letter } {
    let conversation = this.between(from, to);
    if (!conversation) {
      // Conversations and letters share the counter: a first write takes 1 for the conversation
      // and 2 for its letter.
      conversation = { id: this.data.nextId++, between: [from, to], letters: [], changed: '' };
      this.data.conversations.push(conversation);
    }
    const letter = { id: this.data.nextId++, from, text, time: now(), isRead: false };
    conversation.letters.push(letter);
    conversation.changed = letter.time;
    return { conversation, letter };
  }

  /** Everything that the reader has got in it. */
  markRead(conversation: Conversation, reader: number): void {
    // The reader's own letters keep their mark, since it tells whether the other side has read
    // them.
    for (const letter of conversation.letters) if (letter.from !== reader) letter.isRead = true;
    conversation.changed = now();
  }
}

export function lastOf({ letters }: Conversation): Letter {
  return letters[letters.length - 1]!;
}

export function unreadBy({ letters }: Conversation, reader: number): number {
  return letters.filter(({ from, isRead }) => from !== reader && !isRead).length;
}
