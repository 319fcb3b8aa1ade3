/*
 * Plays the lyric split through against a faked server and counts what reaches the player and what
 * is posted back. The tests build a work, let prefetchSplit run, and then look at splitMem,
 * cuesFromTrack or the recorded requests. The hook before each test replaces the window objects
 * and empties splitMem, but the module's own records of asked and answered works live on, so works
 * need fresh ids to stay apart.
 */
import { beforeEach, expect, test } from 'vitest';
import { type Answer, fakeServer, noNetwork, type SentRequest } from '../../../test/fake-server';
import { QUIET_APP } from '../../../test/quiet-app';
import type { WorkTrack } from '../../kernel/work';
import { cuesFromTrack } from './lyric-cues';
import { installLyricSplit, prefetchSplit, repush } from './server-split';
import { splitMem } from './split-store';

const SENTENCES = 30;
const text = (sentences: number) => Array.from({ length: sentences }, (_, i) => `天地玄黄第${i}。`).join('');
let nextId = 1;
/**
 * The title takes a row of its own: 30 sentences give 31 rows, more than the opening's 20, while
 * work(3) gives 4 and is whole at once.
 */
const work = (sentences = SENTENCES): WorkTrack => ({
  id: nextId++,
  title: '题',
  yuanwen: text(sentences),
  yinduiyi: 1,
});

let pushes: number;
let wanted: string;

beforeEach(() => {
  pushes = 0;
  wanted = '';
  splitMem.clear();
  window.LumoraNativeApp = {
    ...QUIET_APP,
    fetchJson: async (path: string, init?: RequestInit) => (await fetch(`/${path}`, init)).json(),
  } as never;
  // `wanted` is read at the call, so a test may still set it after this hook; while blank, any
  // work counts as wanted.
  window.LmrPlayerCore = { getCore: () => ({ _loadWantId: wanted, oweLyrics() {} }) } as never;
  window.LmrCutAlign = { flushAfterAlign: async () => ++pushes > 0 };
  installLyricSplit();
});

function server(asked: Answer, put: Answer = { saved: true }): SentRequest[] {
  return fakeServer({ 'lyric-split.php?id': () => asked, 'lyric-split.php': put });
}

/**
 * Neither the split of the rest nor the sending is awaited by prefetchSplit, so a test must wait
 * here before it counts.
 */
const idle = () => new Promise(resolve => requestIdleCallback(() => setTimeout(resolve, 20)));
const saved = (sent: SentRequest[]) =>
  sent.filter(({ method }) => method === 'POST').map(({ body }) => body as { cues: object[]; hash: string });

/** A switch to the work, then the mini player's look at it. */
async function playAgain(track: WorkTrack): Promise<void> {
  // This reply carries no hash, so a new work's split is stored but not yet sent; prefetchSplit
  // must still ask the server.
  window.LmrLyricsSplit!.applySplitMissFallback(track, String(track.id), { reason: 'load-cut-local' }, 0);
  await prefetchSplit(track, 'click');
  await idle();
}

test('a short split that a switch has made first is sent all the same', async () => {
  const sent = server({ hit: 0, hash: 'h1' });
  await playAgain(work(3));
  expect(saved(sent)).toHaveLength(1);
});

test('a long text is split here, then sent to the server with the hash that it told', async () => {
  const sent = server({ hit: 0, hash: 'h1' });
  const track = work();
  const done = prefetchSplit(track, 'click');
  // The opening is pushed before prefetchSplit first awaits, so no answer is needed for it.
  expect(pushes).toBe(1);
  expect(splitMem.get(String(track.id))).toMatchObject({ full: 0 });
  await done;
  await idle();
  expect(splitMem.get(String(track.id))).toMatchObject({ full: 1, put: 1 });
  expect(saved(sent).map(({ cues, hash }) => [cues.length, hash])).toEqual([[SENTENCES + 1, 'h1']]);

  // A whole split with a known hash is neither asked for nor sent again: the two requests are the
  // first question and the one save.
  await prefetchSplit(track, 'overlay');
  expect(sent).toHaveLength(2);
});

test('a server that tells no hash gets the split once, and one that has not looked gets none', async () => {
  const sent = server({ hit: 0 });
  const track = work();
  await playAgain(track);
  await playAgain(track);
  expect(saved(sent).map(({ cues, hash }) => [cues.length, hash])).toEqual([[SENTENCES + 1, '']]);

  // Without `hit` or `hash` the row's hash stays undefined, and saveSplit returns before it posts.
  const refused = server({ success: false });
  await playAgain(work(3));
  expect(saved(refused)).toEqual([]);
});

test('a split of the server is shown as it is and not sent back', async () => {
  // Rows whose text is no string are dropped, so two of the four remain, with their markup
  // decoded.
  const cues = [{ text: '题' }, { text: '甲 &amp; 乙。' }, { text: 7 }, null];
  const sent = server({ hit: '1', cues, hash: 'h1' });
  const track = work(3);
  await prefetchSplit(track, 'click');
  expect(cuesFromTrack(track).cues.map(cue => cue.text)).toEqual(['题', '甲 & 乙。']);
  expect(saved(sent)).toEqual([]);
  expect(track.lyricCloudSeen).toBe(1);
});

test.each<[string, Answer]>([
  ['an answer without a single row', { hit: 1, cues: [{ text: 7 }] }],
  ['rubbish', new Response('<html>')],
])('%s leaves the split made here', async (_, answer) => {
  // Rows that can't be used fall through to the local split; an answer that isn't JSON throws and
  // ends in the catch.
  server(answer);
  const track = work(3);
  await prefetchSplit(track, 'click');
  expect(cuesFromTrack(track).cues).toHaveLength(4);
});

test('a text that the server has and the phone lacks is split when it comes', async () => {
  server({ hit: 0, yuanwen: text(2) });
  const track = { ...work(), yuanwen: '' };
  await prefetchSplit(track, 'click');
  expect(cuesFromTrack(track).cues).toHaveLength(3);
});

test('a split that could not be sent is sent the next time; one of an older text never', async () => {
  const failed = fakeServer({ 'lyric-split.php?id': { hit: 0, hash: 'h1' }, 'lyric-split.php': noNetwork });
  const track = work(3);
  await prefetchSplit(track, 'click');
  await idle();
  expect(saved(failed)).toHaveLength(1);

  // The failed save set `put` back to 0 but kept the row and its hash, so the fallback sends it
  // without a new question.
  const again = server({ hit: 0, hash: 'h1' });
  await playAgain(track);
  await playAgain(track);
  expect(saved(again).map(({ hash }) => hash)).toEqual(['h1']);

  // The hash belongs to four sentences and the phone split three, so it isn't noted and the row
  // can't be sent.
  const sent = server({ hit: 0, hash: 'h2', yuanwen: text(4) });
  await prefetchSplit(work(3), 'click');
  expect(saved(sent)).toEqual([]);
});

test('lyrics of a work that was left are kept, not pushed', async () => {
  server({ hit: 0, hash: 'h1' });
  wanted = 'another';
  const track = work(3);
  await prefetchSplit(track, 'click');
  repush(track);
  expect(pushes).toBe(0);
  expect(cuesFromTrack(track).cues).toHaveLength(4);
});
