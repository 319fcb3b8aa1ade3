/*
 * Asks a running server for one work's reading over HTTP and judges the bytes that come back. The
 * tests get a signed address through `sign` and fetch the sound with `bytes`, whole or as a range.
 * One server and one member's cookie, made before the first test, serve them all.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { type DevServer, startServer } from '../server';

const NIGHT_THOUGHT = 311;

let server: DevServer;
let cookie: string;

beforeAll(async () => {
  server = await startServer({ quiet: true });
  cookie = `PHPSESSID=${server.signIn('demo')}`;
});
afterAll(() => server.close());

async function sign(headers: Record<string, string> = { cookie }) {
  const answer = await fetch(`${server.url}/lumora/api/get_audio.php?id=${NIGHT_THOUGHT}`, { headers });
  return (await answer.json()) as { success: boolean; url: string; code?: string };
}

async function bytes(url: string, range?: string) {
  const answer = await fetch(url, { headers: range ? { range } : {} });
  return { status: answer.status, headers: answer.headers, body: Buffer.from(await answer.arrayBuffer()) };
}

describe('readings', () => {
  it('gives any part of a reading exactly as it lies in the whole', async () => {
    const { url } = await sign();
    const whole = await bytes(url);
    expect(whole.body.length).toBe(Number(whole.headers.get('content-length')));
    expect(whole.body.subarray(0, 4).toString()).toBe('RIFF');

    // Across the end of the first sentence, inside the header, and the last bytes.
    for (const [from, to] of [
      [40_000, 90_000],
      [10, 70],
      [whole.body.length - 5, whole.body.length - 1],
    ] as const) {
      const part = await bytes(url, `bytes=${from}-${to}`);
      expect(part.status).toBe(206);
      expect(part.headers.get('content-range')).toBe(`bytes ${from}-${to}/${whole.body.length}`);
      // A range names its last byte, while `subarray` stops before its end, hence the + 1.
      expect(part.body.equals(whole.body.subarray(from, to + 1))).toBe(true);
    }
  });

  it('sounds where the subtitles say', async () => {
    const { url } = await sign();
    const answer = await fetch(
      `${server.url}/lumora/api/content/work.php?id=${NIGHT_THOUGHT}&include_lyrics=1`,
    );
    const { work } = (await answer.json()) as { work: { srt: string } };
    const sound = (await bytes(url)).body.subarray(58);
    const loudness = (ms: number) => {
      // One byte is one sample, 22.05 of them a millisecond: 1000 ms begins at byte 22050.
      const at = Math.round(ms * 22.05);
      // Mu-law bytes are stored inverted, so ~ brings back the three exponent bits. Silence, 0xff,
      // gives 0 and is not counted; 0xce gives 0x30 and is. The 4000 samples last about 181 ms.
      return sound.subarray(at, at + 4000).filter(byte => (~byte & 0x70) > 0x20).length;
    };
    const cues = [...work.srt.matchAll(/:(\d\d),(\d{3}) --> .*:(\d\d),(\d{3})/g)].map(([, a, b, c, d]) => ({
      from: Number(a) * 1000 + Number(b),
      to: Number(c) * 1000 + Number(d),
    }));
    expect(cues).toHaveLength(3);
    for (const { from, to } of cues) {
      expect(loudness(from + 100)).toBeGreaterThan(400);
      // The window ends some 281 ms after the cue, well within the rest of at least 550 ms that
      // follows a sentence.
      expect(loudness(to + 100)).toBe(0);
    }
  });

  it('opens to members only, and a changed address to nobody', async () => {
    expect(await sign({})).toMatchObject({ success: false, code: 'LOGIN_REQUIRED' });
    const { url } = await sign();
    expect((await bytes(url.replace(`work_id=${NIGHT_THOUGHT}`, 'work_id=12'))).status).toBe(403);
    // The expiry is itself signed, so a later one no longer matches the signature.
    expect((await bytes(url.replace(/Expires=\d+/, 'Expires=9999999999'))).status).toBe(403);
  });
});
