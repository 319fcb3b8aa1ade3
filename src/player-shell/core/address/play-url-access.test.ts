/*
 * Runs the installed access object against a faked signing fetch. Each test sets `answer`, asks
 * for an address, and checks both what comes back and which requests reached the fake, as listed
 * in `asked`. Both variables and the window objects are set anew before each test, but the access
 * module's own map of requests under way is not.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { installPageConfig } from '../../../kernel/page-config';
import { installStateWrite } from '../../../kernel/storage/state-write';
import type { WorkTrack } from '../../../kernel/work';
import { installPlayDirect } from '../../../lanes/play-direct';
import type { PlayUrlReply } from '../player-types';
import { installAudioAccess } from './play-url-access';
import { signedUrlStillFresh } from './play-url-binding';

/**
 * Rounds down, so up to a second is lost: 95,000 ms ahead leaves between 94 and 95 seconds, still
 * clear of the 90 second margin.
 */
const inSeconds = (ms: number) => Math.floor((Date.now() + ms) / 1000);
const signed = (id: number, left = 3_600_000): PlayUrlReply => ({
  success: true,
  url: `/lumora/api/audio_proxy.php?work_id=${id}`,
  work_id: id,
  access: 'full',
  expires_at: inSeconds(left),
});

/**
 * The query strings of the signing requests, in the order in which they went out.
 */
let asked: string[] = [];
/**
 * Looked up when a request arrives, so swapping it leaves earlier requests with the promise they
 * already got.
 */
let answer: (id: number) => PlayUrlReply | Promise<PlayUrlReply>;
const access = () => window.LumoraAudioAccess!;
const prefetch = { lanePri: 0, laneScope: 'prefetch' };

beforeEach(() => {
  asked = [];
  answer = signed;
  installPageConfig();
  installStateWrite();
  installPlayDirect();
  delete window.LmrFetchLane;
  window.LmrPlayAuthFetch = {
    run: async (url: string) => {
      asked.push(url.replace(/^.*\?/, ''));
      return answer(Number(new URL(url, location.href).searchParams.get('id'))) as never;
    },
  };
  installAudioAccess();
});

test('a signed address is asked for once, and again shortly before it runs out', async () => {
  const track: WorkTrack = { id: 7 };
  const url = await access().resolveTrackUrl(track);
  expect(new URL(url).searchParams.get('work_id')).toBe('7');
  expect(await access().resolveTrackUrl(track)).toBe(url);
  expect(asked).toEqual(['id=7&index=0']);
  // 80 seconds left is under the margin, so the address still stored on the track no longer
  // counts.
  track._audioExpiresAt = inSeconds(80_000);
  await access().resolveTrackUrl(track);
  expect(asked).toHaveLength(2);
});

const SIGNED = 'https://x/a.mp3?OSSAccessKeyId=1';
const PROXY = 'https://x/api/audio_proxy.php?id=1';

test('an address is good while it has a minute and a half, and only for its own work', () => {
  // Seconds and milliseconds are both understood, and a proxy address needs no expiry.
  const fresh: Partial<WorkTrack>[] = [
    { playback_url: SIGNED, _audioExpiresAt: inSeconds(95_000) },
    { playback_url: SIGNED, _audioExpiresAt: Date.now() + 95_000 },
    { playback_url: PROXY },
  ];
  // In turn: too little time left, an expiry of 9 seconds read from the address itself, no expiry
  // on a storage address, an unsigned path that no expiry can help, and another work's id.
  const stale: Partial<WorkTrack>[] = [
    { playback_url: SIGNED, _audioExpiresAt: inSeconds(89_000) },
    { playback_url: `${SIGNED}&Expires=${inSeconds(9000)}` },
    { playback_url: SIGNED },
    { playback_url: 'https://x/yp/a.mp3', _audioExpiresAt: inSeconds(900_000) },
    { playback_url: PROXY, _audioWorkId: '8' },
  ];
  expect(fresh.filter(track => !signedUrlStillFresh({ id: 7, ...track }))).toEqual([]);
  expect(stale.filter(track => signedUrlStillFresh({ id: 7, ...track }))).toEqual([]);
});

test("another work's answer is refused, and the track keeps what it had", async () => {
  answer = () => signed(8);
  const track: WorkTrack = { id: 7 };
  await expect(access().resolveTrackUrl(track)).rejects.toThrow('音频与作品不是同一篇');
  // The empty string was set before signing; the foreign answer throws before anything of it is
  // written.
  expect(track.playback_url).toBe('');
  expect(await access().prefetchTrackUrl(track)).toBe('');
});

test('a play takes over the answer of a prefetch that comes soon, but never waits long for it', async () => {
  let give = (_: PlayUrlReply) => {};
  answer = () =>
    new Promise(resolve => {
      give = resolve;
    });
  const ahead = access().resolveTrackUrl({ id: 7 }, { ...prefetch, press: 1 });
  // A play joins a prefetch only once that has gone out, and `give` is not set before then.
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  const played = access().resolveTrackUrl({ id: 7 });
  give(signed(7));
  expect(await played).toBe(await ahead);
  expect(asked).toHaveLength(1);

  // Nobody answers this one, so the play stops waiting after 120 ms and sends the third request.
  void access().resolveTrackUrl({ id: 9 }, { ...prefetch, press: 1 });
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  answer = signed;
  expect(await access().resolveTrackUrl({ id: 9 })).toContain('work_id=9');
  expect(asked).toHaveLength(3);

  answer = () =>
    new Promise(resolve => {
      give = resolve;
    });
  void access().resolveTrackUrl({ id: 11 }, { ...prefetch, press: 1 });
  await vi.waitFor(() => expect(asked).toHaveLength(4));
  const late = access().resolveTrackUrl({ id: 11 });
  // The play's own request goes out after the 120 ms at the earliest, so it gets this promise that
  // never settles. Only the prefetch's late answer can then end the wait.
  answer = () => new Promise(() => {});
  await vi.waitFor(() => expect(asked, 'a request of its own').toHaveLength(5));
  give(signed(11));
  expect(await late).toContain('work_id=11');
});

// The code is looked at before `success`, and a success without an address is still a failure.
test.for<[reply: Partial<PlayUrlReply>, code: string, message: string]>([
  [{ success: true, code: 'LOGIN_REQUIRED' }, 'LOGIN_REQUIRED', '请先登录后再播放'],
  [{ success: false, code: 'GONE', message: '作品已下架' }, 'GONE', '作品已下架'],
  [{ success: true, url: '' }, '', '无法获取音频'],
])('a refusal reads as a sentence: %o', async ([reply, code, message]) => {
  answer = () => reply as PlayUrlReply;
  await expect(access().resolveTrackUrl({ id: 7 })).rejects.toMatchObject({ code, message });
});

test.each(['resolveFollowReadUrl', 'resolveSquareShareUrl'] as const)(
  '%s tells that the session has ended, as a work does',
  async resolve => {
    const reply = { success: false, code: 'LOGIN_REQUIRED', message: '请先登录' };
    // These two ask through `LmrAbortFetch` instead of the signing fetch. The setup doesn't clear
    // it, so the test removes it itself.
    window.LmrAbortFetch = { run: async () => reply as never };
    onTestFinished(() => void delete window.LmrAbortFetch);
    await expect(access()[resolve]({ id: 7, square_share_id: 3 })).rejects.toMatchObject({
      code: reply.code,
      message: reply.message,
    });
  },
);
