/*
 * Makes and checks addresses that carry their own permission, so that no list of issued ones is
 * needed. `sign` and `valid` both compute the signature from the parameters and a key kept in the
 * store. A new key would void the addresses already given out.
 */
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { AUDIO_HOST, SHELL_HEADER } from '../audio-host';
import type { Exchange, Fields } from '../exchange';
import type { Store } from '../store';

const LIFETIME_S = 3600;

/** Addresses that open one sound for an hour. */
export class SignedUrls {
  private readonly key: string;

  constructor(store: Store) {
    this.key = store.part('audio', () => ({ key: randomBytes(32).toString('hex') })).key;
  }

  /** `what` names the sound: `{ work_id: 12 }`, `{ take_id: 3, work_id: 12 }`. */
  sign(what: Record<string, number>, { headers, origin }: Exchange): { url: string; expires_at: number } {
    const expires = Math.floor(Date.now() / 1000) + LIFETIME_S;
    const query = new URLSearchParams({ ...texts(what), Expires: String(expires) });
    query.set('sign', this.signature(query));
    const host = headers[SHELL_HEADER] ? AUDIO_HOST : origin;
    return { url: `${host}/lumora/api/audio_proxy.php?${query}`, expires_at: expires };
  }

  /** True for an address that this server signed and that has not run out. */
  valid(query: Fields): boolean {
    // `stream` stays outside the signature and may be added to a signed address; any other extra
    // parameter makes it invalid.
    const { sign, stream: _, ...signed } = query.all as Record<string, string>;
    const given = Buffer.from(String(sign));
    const right = Buffer.from(this.signature(new URLSearchParams(signed)));
    // The lengths are compared first because `timingSafeEqual` throws when they differ.
    return (
      given.length === right.length &&
      timingSafeEqual(given, right) &&
      query.number('Expires') > Date.now() / 1000
    );
  }

  private signature(query: URLSearchParams): string {
    // Sorting by name makes the order of the parameters irrelevant, and JSON keeps names and
    // values apart.
    const sorted = [...query].sort(([a], [b]) => (a < b ? -1 : 1));
    return createHmac('sha256', this.key).update(JSON.stringify(sorted)).digest('hex').slice(0, 40);
  }
}

function texts(values: Record<string, number>): Record<string, string> {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, String(value)]));
}
