/*
 * Sends the same words twice, the first time with the network away, and counts how many copies the
 * fake server ends up with. Rows lie in `under` by the id of what they stand under, and a sending
 * leaves its arrival in `arrivals`, so each case decides when the lost one gets through. Two
 * copies are right when the writer has seen the first before writing anew, one when they haven't.
 */
import { beforeEach, expect, test } from 'vitest';
import { setUser } from '../../test/become-user';
import { fakeServer, noNetwork, type SentRequest } from '../../test/fake-server';
import { installNativeConfig } from '../native/native-config';
import { momentsOf, publish, read, readComments, readReplies } from './moments-api';
import { publishOnce, sendComment } from './publish-once';

const [ME, SOMEBODY] = [1, 7];
const FEED = 0;
const WORDS = '好';

/** The page remembers what it was told, so no id comes twice. */
let newestId = 0;
/** What stands in the feed, and by id what stands under a moment or comment. The newest is the last. */
let under: Record<number, { id: number; user_id: number; content: string; created_at: string }[]>;
let [moment, otherMoment, comment] = [0, 0, 0];
let isAway: boolean;
/** What has left the phone, and reaches the server when it is called. */
let arrivals: (() => void)[];

/**
 * Moments and comments draw on one counter, so an id is a unique key in `under`. Each new row gets
 * its own empty list, which the answers below read without checking.
 */
function say(at: number, user_id: number): number {
  const id = ++newestId;
  under[id] = [];
  under[at]!.push({ id, user_id, content: WORDS, created_at: new Date().toISOString() });
  return id;
}

const numberIn = ({ url }: SentRequest, name: string) => Number(new URL(url).searchParams.get(name));

/**
 * The arrival is stored before the network is checked, so a sending that fails for the phone can
 * still reach the server later.
 */
function take(at: (body: FormData) => number) {
  return ({ body }: SentRequest) => {
    const place = at(body as FormData);
    arrivals.push(() => say(place, ME));
    if (isAway) return noNetwork();
    arrivals.at(-1)!();
    return { success: true };
  };
}

// The lists start afresh for each case but the id counter doesn't, since the greatest ids known to
// moments-api outlive a case.
beforeEach(() => {
  setUser(ME);
  installNativeConfig();
  under = { [FEED]: [] };
  moment = say(FEED, SOMEBODY);
  otherMoment = say(FEED, SOMEBODY);
  comment = say(moment, SOMEBODY);
  isAway = false;
  arrivals = [];
  const unlessAway = (answer: (sent: SentRequest) => object) => (sent: SentRequest) =>
    isAway ? noNetwork() : { success: true, ...answer(sent) };
  fakeServer({
    'action=publish': take(() => FEED),
    'action=comment': take(body => Number(body.get('parent_id') ?? body.get('moment_id'))),
    'action=list': unlessAway(sent => ({
      moments: under[FEED]!.filter(({ user_id }) => user_id === numberIn(sent, 'user_id')),
    })),
    'action=get_comments': unlessAway(sent => ({
      comments: under[numberIn(sent, 'moment_id')]!.map(row => ({
        ...row,
        latest_reply: under[row.id]!.at(-1),
      })),
    })),
    'moment-replies': unlessAway(sent => ({ replies: under[numberIn(sent, 'parent_id')] })),
  });
});

/**
 * Reading through momentsOf also tells the page of these moments, which raises its greatest known
 * id.
 */
const momentsBy = async (user_id: number) =>
  momentsOf(await read('moments.php', { action: 'list', user_id }));

const sends = {
  comment: (at: number) => sendComment({ moment_id: moment, content: WORDS }, at),
  reply: (at: number) => sendComment({ moment_id: moment, parent_id: comment, content: WORDS }, at),
  moment: (writtenAt: number) =>
    publishOnce('moment', {
      place: '',
      text: WORDS,
      writtenAt,
      list: () => momentsBy(ME),
      post: () => publish('publish', { content: WORDS }),
    }),
};

/** What happens then, in this order. `arrive` lets the first one reach the server. */
type Meanwhile = (arrive: () => void) => unknown[];

// In the case with only a later reply, say the comment is 3, the lost reply 4 and somebody's 5.
// The list shows just 5 as the latest, so the page knows of 5 without having seen 4. One copy
// results only if 4 is still measured against the 3 known at the first sending.
test.each<[keyof typeof sends, string, number, Meanwhile]>([
  ['comment', 'it', 2, arrive => [arrive(), readComments(moment)]],
  [
    'comment',
    'their same words under another moment',
    1,
    arrive => [arrive(), say(otherMoment, ME), readComments(otherMoment)],
  ],
  [
    'comment',
    "somebody's newer one there before it arrived",
    1,
    arrive => [say(moment, SOMEBODY), readComments(moment).then(arrive)],
  ],
  ['reply', 'it', 2, arrive => [arrive(), readComments(moment)]],
  [
    'reply',
    'it among all replies',
    2,
    arrive => [arrive(), say(comment, SOMEBODY), readReplies(moment, comment)],
  ],
  ['reply', 'only a later one', 1, arrive => [arrive(), say(comment, SOMEBODY), readComments(moment)]],
  ['moment', "another author's newer one", 1, arrive => [arrive(), say(FEED, SOMEBODY), momentsBy(SOMEBODY)]],
])(
  'a %s without an answer, whose writer has then seen %s and writes the same anew, is there %i×',
  async (kind, _, times, meanwhile) => {
    // Makes the page know the comment that is already there before anything is sent.
    await readComments(moment);
    isAway = true;
    await expect(sends[kind](0)).rejects.toThrow();
    isAway = false;
    // The array is built in order, so `arrive()` has put the row in place before the reading
    // beside it starts. Plain values in it count as settled.
    await Promise.all(meanwhile(arrivals[0]!));
    // The later writing time marks these as words written anew, not the first sending tried again.
    await sends[kind](Date.now() + 1);
    const place = { comment: moment, reply: comment, moment: FEED }[kind];
    expect(under[place]!.filter(({ user_id }) => user_id === ME)).toHaveLength(times);
  },
);
