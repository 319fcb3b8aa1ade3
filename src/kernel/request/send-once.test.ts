/*
 * Runs `sendOnce` and `switchOnce` against a pretend server, whose `held` lists what has arrived.
 * `ask` takes one fate from `line` per request, be it a post or a look, so the fates must stand in
 * the order in which requests go out; once they are used up, all goes well. Between tests
 * `localStorage` is emptied but not the module's own notes, so a text left in doubt can still be
 * in doubt for the same account in a later test.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { becomeUser, setUser } from '../../../test/become-user';
import { Refusal, sendOnce, switchOnce } from './send-once';

/** What the server has, and what becomes of the next requests: an answer, a refusal, or none. */
let held: string[];
let line: ('fine' | 'refuses' | 'loses the answer' | 'away' | 'falls silent')[];

beforeEach(() => {
  localStorage.clear();
  setUser(1);
  held = [];
  line = [];
});

afterEach(() => vi.restoreAllMocks());

async function ask<Answer>(act: () => Answer): Promise<Answer> {
  const how = line.shift() ?? 'fine';
  await Promise.resolve();
  if (how === 'refuses') throw new Refusal('no');
  if (how === 'away') throw new Error('away');
  // From here on the server has changed: a refusal or "away" leaves nothing behind, the other two
  // fates strike after the deed.
  const answer = act();
  if (how === 'loses the answer') throw new Error('lost');
  if (how === 'falls silent') return new Promise(() => {});
  return answer;
}

const say = (text: string, seen: { writtenAt?: number; isSeen?(): boolean } = {}) =>
  sendOnce({
    ...seen,
    what: ['test', text],
    known: held.length,
    post: () => ask(() => held.push(text)),
    // Only a copy beyond the first `known` entries counts: with one "hi" held, 0 + 1 > 0 finds it,
    // while a `known` of 1 doesn't.
    find: ({ known }) => ask(() => (held.lastIndexOf(text) + 1 > known ? held.length : null)),
  }).then(
    () => 'sent',
    (error: Error) => error.message,
  );

// Without a note a try posts first, and looks only if that failed without a refusal; with a note
// it looks first. So in the last row the first try uses up two fates, the second fails at its
// look, and the third finds "hi".
test.each<[string, typeof line, string[], string[]]>([
  ['what is answered goes out as often as it is said', [], ['sent', 'sent'], ['hi', 'hi']],
  ['what was refused goes out again', ['refuses'], ['no', 'sent'], ['hi']],
  ['what has arrived without an answer is sent', ['loses the answer'], ['sent'], ['hi']],
  [
    'what is in doubt is looked for before the second try',
    ['loses the answer', 'away'],
    ['lost', 'sent'],
    ['hi'],
  ],
  ['what never left goes out by the second try', ['away', 'away'], ['away', 'sent'], ['hi']],
  [
    'nothing goes out while the server cannot be asked for the first try',
    ['loses the answer', 'away', 'away'],
    ['lost', 'away', 'sent'],
    ['hi'],
  ],
])('%s', async (_, weather, outcomes, there) => {
  line = weather;
  const told: string[] = [];
  for (const _try of outcomes) told.push(await say('hi'));
  expect([told, held]).toEqual([outcomes, there]);
});

test.each([
  ['what a lost answer has left', 0, true, 1],
  ['what is written anew by somebody who cannot know that the first has arrived', 1, false, 1],
  ['what is written anew by somebody who sees the first', 1, true, 2],
])('%s is there as often as its writer means it', async (_, later, isSeen, times) => {
  line = ['loses the answer', 'away'];
  await say('hi');
  // A `later` of 0 makes `writtenAt` 0, older than the note; 1 puts it after the note, and then
  // `isSeen` decides whether the text is posted again.
  expect(await say('hi', { writtenAt: later && Date.now() + later, isSeen: () => isSeen })).toBe('sent');
  expect(held).toHaveLength(times);
});

test('what is in doubt leaves no words on the phone', async () => {
  line = ['away', 'away'];
  await say('只对你说');
  expect(Object.keys(localStorage)).toEqual(['lmr_unanswered_v1:1']);
  expect(Object.values(localStorage).join()).not.toContain('只对你说');
});

test('what is in doubt is looked for on a phone without room, too', async () => {
  // With no room in storage, only the note in memory can make the second try look before it posts.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  line = ['loses the answer', 'away'];
  expect([await say('hi'), await say('hi'), held]).toEqual(['lost', 'sent', ['hi']]);
});

test('nobody waits for ever on a line that has fallen silent, and the next user hears nothing of it', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // "hi" waits 60 s and is then found; "ho" waits 60 s for its post and 60 s for the look. That
  // makes 180 s, within the 200 s advanced.
  line = ['falls silent', 'fine', 'falls silent', 'falls silent'];
  const saying = say('hi').then(async first => [first, await say('ho')]);
  await vi.advanceTimersByTimeAsync(200_000);
  expect(await saying).toEqual(['sent', expect.not.stringContaining('sent')]);

  line = ['falls silent', 'falls silent'];
  const heard = vi.fn();
  void say('he').then(heard);
  // For the former user a timeout falls back to the request itself, which never settles, so
  // `heard` gets neither answer nor error.
  becomeUser(2);
  await vi.advanceTimersByTimeAsync(200_000);
  expect(heard).not.toHaveBeenCalled();
});

test('a second tap gets the answer of the first', async () => {
  expect([await Promise.all([say('hi'), say('hi')]), held]).toEqual([['sent', 'sent'], ['hi']]);
});

test('what one account has in doubt waits for its return, and holds nobody else back', async () => {
  line = ['loses the answer'];
  const saying = say('hi');
  becomeUser(2);
  expect(await saying).toBe('lost');
  expect([await say('hi'), held]).toEqual(['sent', ['hi', 'hi']]);
  becomeUser(1);
  // The first account's note still says `known` 0, so this one "hi" is found and nothing is
  // posted.
  held = ['hi'];
  expect([await say('hi'), held]).toEqual(['sent', ['hi']]);
});

// Starting from on, the first flip turns it off, the read confirms that, and a second flip puts it
// on: 2. In the last row the retry reads that it is on and flips nothing: 1.
test.each<[boolean, typeof line, number]>([
  [false, [], 1],
  [true, [], 2],
  [false, ['loses the answer', 'away'], 1],
])('a switch that stands at %o before it is put on, with %j, ends on', async (before, weather, flips) => {
  let isOn = before;
  let flipped = 0;
  const flip = () => ask(() => ({ isOn: (isOn = !isOn), at: ++flipped }));
  const read = () => ask(() => ({ isOn, at: flipped }));
  const putOn = () => switchOnce({ what: ['switch'], on: true, isOn: state => state.isOn, flip, read });
  line = weather;
  await putOn().catch(putOn);
  expect([isOn, flipped]).toEqual([true, flips]);
});
