/**
 * Gives the fields of the server's records the types that the code expects. A name means the same
 * in every record, so one table serves works, users, comments and all others.
 */
import { isPlainObject } from '../is-plain-object';
import { textOf } from '../text/ragged';

type Kind = 'text' | 'number' | 'list' | 'opaque' | 'other';

/** Matches a field that is called so, or whose name ends so after an underscore. */
const named = (words: string) => new RegExp(`(?:^|_)(?:${words.trim().split(/\s+/).join('|')})$`);

const KINDS: [Kind, RegExp][] = [
  ['opaque', named('cursors')],
  [
    'text',
    named(`name username nickname nicheng title subtitle label text url base artist pinyin ava avatar cover image
      intro jianjie jianxi shangxi zhushi vtlshuo snippet signature phone email message content neirong reason
      srt yuanwen yiwen zhuyintxt biaotizhuyin srt_head yuanwen_head masked_wx dm_allow user_level`),
  ],
  [
    'number',
    named(`id cid zid sid gid uid sjid count total total_pages total_users page offset size rank seconds minutes
      hours progress expires_at jibie yinduiyi has hit min_shell_code (?:is|can|has)_[a-z_]+`),
  ],
  [
    'list',
    named(`items works authors genres collections children types results slideshow comments replies created
      favorited conversations messages notifications candidates`),
  ],
];

const kinds = new Map<string, Kind>();

function kindOf(field: string): Kind {
  // Maps by id have no end of names.
  if (/^\d/.test(field)) return 'other';
  let kind = kinds.get(field);
  if (!kind) {
    kind = KINDS.find(([, pattern]) => pattern.test(field))?.[0] ?? 'other';
    kinds.set(field, kind);
  }
  return kind;
}

/** Only where nothing is lost: "007" and ids too long for a number stay text. */
const asNumber = (text: string) => (Number.isFinite(+text) && String(+text) === text ? +text : text);

function mendField(kind: Kind, value: unknown): unknown {
  if (kind === 'opaque') return value;
  // What holds something is no text gone wrong: a search groups its hits under such names.
  const holdsMore = typeof value === 'object' && Object.keys(value ?? {}).length > 0;
  if (kind === 'text' && !holdsMore) return textOf(value);
  if (kind === 'number' && typeof value === 'string') return asNumber(value);
  if (kind === 'list' && value === null) return [];
  return mendAnswer(value);
}

/** Mends in place, at every depth. Lists lose their nulls. */
export function mendAnswer<T>(answer: T): T {
  if (Array.isArray(answer)) return answer.filter(row => row !== null).map(mendAnswer) as T;
  if (!isPlainObject(answer)) return answer;
  const record: Record<string, unknown> = answer;
  for (const field of Object.keys(record)) record[field] = mendField(kindOf(field), record[field]);
  return answer;
}
