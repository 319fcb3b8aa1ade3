/**
 * What is written and not yet sent. It waits on the phone for its account, and for what it is about: its place.
 * It comes back with its field, and goes when the server has it.
 */
import { accountId, askToSignIn, isMember, ownKey } from './account';
import { isPlainObject } from './is-plain-object';
import { emitPageEvent, onAccountChange, onPageEvent } from './page-events';
import { readJson, removeStored, writeText } from './storage/storage';
import { textOf } from './text/ragged';
import { throwLater } from './throw-later';

/** The text, and what was chosen with it: a title, a picture, and `to`, whom it answers, which alone is nothing. */
export type Draft<More = object> = { text: string } & Partial<More>;

/** `writtenAt`: when the user has changed it last, 0 if this page doesn't know. */
type Post<More> = (draft: Draft<More>, writtenAt: number) => Promise<unknown>;

interface DraftField<More> {
  /** Shows what was written there. Without a place the field is nobody's, and empty. */
  turnTo(place: string): void;
  /** For changes beside the text. */
  keep(): void;
  isUnderWay(): boolean;
  /**
   * True when the server has it; what is written or chosen meanwhile stays. A `post` that fails rejects, or gives
   * false when it has said why. Nobody hears of it when the account has changed.
   */
  send(post: Post<More>, tell?: (error: unknown) => void): Promise<boolean>;
}

type Field = HTMLInputElement | HTMLTextAreaElement;

const NAME = 'lmr_drafts_v1';
/** Each letter that is typed writes them all. */
const MOST = 200;

declare global {
  interface Window {
    /** While the page lasts, also what no storage takes: pictures, and all of it when there is no room. */
    __lmrDrafts?: Map<string, Draft>;
  }
}

/** One for all scripts: the social pages carry their own copy of this file. */
const held = () => (window.__lmrDrafts ??= new Map());

const holderOf = (place: string, account: number) => `${account} ${place}`;
const stored = (account: number) => readJson<Record<string, Draft>>(ownKey(NAME, account), {}, isPlainObject);
const isEmpty = (draft: Draft) =>
  Object.entries(draft).every(
    ([name, part]) => name === 'to' || !(typeof part === 'string' ? part.trim() : part),
  );

export function readDraft<More>(place: string, account = accountId()): Draft<More> {
  const holder = holderOf(place, account);
  if (!held().has(holder)) {
    const kept: unknown = stored(account)[place];
    held().set(holder, isPlainObject(kept) ? { ...kept, text: textOf(kept['text']) } : { text: '' });
  }
  return held().get(holder) as Draft<More>;
}

export function writeDraft(place: string, draft: Draft, account = accountId()): void {
  held().set(holderOf(place, account), draft);
  // The newest stands last.
  const { [place]: _, ...others } = stored(account);
  const drafts = Object.entries(others);
  if (!isEmpty(draft)) drafts.push([place, draft]);
  const key = ownKey(NAME, account);
  const withoutFiles = (_name: string, part: unknown) => (part instanceof Blob ? undefined : part);
  if (drafts.length) writeText(key, JSON.stringify(Object.fromEntries(drafts.slice(-MOST)), withoutFiles));
  else removeStored(key);
}

/** Of this place and those that begin with its name, the one that was written in last. */
export const newestPlace = (place: string): string =>
  Object.keys(stored(accountId()))
    .filter(other => other === place || other.startsWith(`${place} `))
    .at(-1) ?? place;

/**
 * Who has written as a guest goes on with it when they have signed in: with all of it, so that nothing is left for
 * whoever signs in after them.
 */
function takeFromGuest(): void {
  if (!isMember()) return;
  const ofGuest = holderOf('', 0);
  const inMemory = [...held().keys()].filter(holder => holder.startsWith(ofGuest));
  for (const place of new Set([...Object.keys(stored(0)), ...inMemory.map(at => at.slice(ofGuest.length))])) {
    const guests = readDraft(place, 0);
    if (isEmpty(guests)) continue;
    const own = readDraft(place);
    // Whom it answers belongs to the text that was there first.
    const isFree = (name: string) => (name === 'to' ? isEmpty(own) : !own[name as keyof Draft]);
    const added = Object.fromEntries(Object.entries(guests).filter(([name]) => isFree(name)));
    writeDraft(place, { ...own, ...added, text: [own.text, guests.text].filter(Boolean).join('\n') });
    writeDraft(place, { text: '' }, 0);
  }
}

interface Sent {
  text: string;
  /** The field's text has begun with it ever since. */
  isThere: boolean;
}

/** What was written or chosen since stays. */
function forget(place: string, account: number, draft: Draft, { text, isThere }: Sent): void {
  const now = readDraft(place, account);
  const since = Object.entries(now).filter(([name, part]) => part !== draft[name as keyof Draft]);
  const begun = now.text.trimStart();
  const rest = isThere && begun.startsWith(text) ? begun.slice(text.length).trimStart() : now.text;
  writeDraft(place, { ...Object.fromEntries(since), text: rest }, account);
}

/** By holder. */
const underWay = new Map<string, Sent>();
/** By holder. */
const writtenAt = new Map<string, number>();

/** Where another tab has written, or sent what this one still holds. */
function changedPlaces({ key, oldValue, newValue }: StorageEvent): string[] {
  if (key !== ownKey(NAME)) return [];
  const [before, now] = [oldValue, newValue].map(drafts => JSON.parse(drafts ?? '{}'));
  const textAt = (drafts: Record<string, Draft>, place: string) => JSON.stringify(drafts[place]);
  return Object.keys({ ...before, ...now }).filter(place => textAt(before, place) !== textAt(now, place));
}

/**
 * `shown` paints what depends on the text, and whatever `more` tells beside it. It hears of each change that
 * the user hasn't typed.
 */
export function keepDraft<More extends object>(
  field: Field,
  shown: (draft: Draft<More>) => void = () => {},
  more: () => More | object = () => ({}),
): DraftField<More> {
  let place = '';
  const holder = () => holderOf(place, accountId());

  function show(): void {
    takeFromGuest();
    const draft = place ? readDraft<More>(place) : ({ text: '' } as Draft<More>);
    if (field.value !== draft.text) field.value = draft.text;
    shown(draft);
  }

  function keep(): void {
    if (!place) return;
    writeDraft(place, { ...more(), text: field.value });
    const sent = underWay.get(holder());
    if (sent && !field.value.trimStart().startsWith(sent.text)) sent.isThere = false;
  }

  function write(): void {
    writtenAt.set(holder(), Date.now());
    keep();
  }

  async function send(post: Post<More>, tell: (error: unknown) => void = throwLater): Promise<boolean> {
    const [sentFrom, account, key] = [place, accountId(), holder()];
    if (!place || underWay.has(key)) return false;
    keep();
    const draft = readDraft<More>(place);
    const sent = { text: draft.text.trim(), isThere: true };
    underWay.set(key, sent);
    emitPageEvent('lmr-draft-sent', key);
    const outcome = await post(draft, writtenAt.get(key) ?? 0).then(
      answer => ({ isSent: answer !== false }),
      (error: unknown) => ({ isSent: false, error }),
    );
    const isSameUser = account === accountId();
    if (key === holder() && field.isConnected) keep();
    if (underWay.get(key) === sent) underWay.delete(key);
    if (outcome.isSent) forget(sentFrom, account, draft, sent);
    emitPageEvent('lmr-draft-sent', key);
    if (!isSameUser) return false;
    if ('error' in outcome) tell(outcome.error);
    if (!outcome.isSent) void askToSignIn();
    return outcome.isSent;
  }

  /** A field that is gone from the page, as that of a card, lets go. Another may show the same place by then. */
  const gone = new AbortController();
  const whileThere = { signal: gone.signal };
  function follow(isMeant: boolean): void {
    if (!field.isConnected) gone.abort();
    else if (isMeant) show();
  }

  field.addEventListener('input', write);
  onPageEvent('lmr-draft-sent', at => follow(at === holder()), whileThere);
  onAccountChange(() => {
    underWay.clear();
    follow(true);
  }, whileThere);
  addEventListener(
    'storage',
    event => {
      const places = changedPlaces(event);
      for (const changed of places) held().delete(holderOf(changed, accountId()));
      follow(places.includes(place));
    },
    whileThere,
  );
  return {
    keep: write,
    send,
    isUnderWay: () => underWay.has(holder()),
    turnTo(next) {
      place = next;
      if (isEmpty(readDraft(next))) held().delete(holder());
      show();
    },
  };
}
