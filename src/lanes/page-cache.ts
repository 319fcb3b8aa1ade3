import { accountId, isAccountUnknown } from '../kernel/account';
import { isPlainObject } from '../kernel/is-plain-object';
import { probe } from '../kernel/probe';
import { mendAnswer } from '../kernel/request/mend-answer';
import { runSoon } from '../kernel/run-soon';
import { readJson, writeText } from '../kernel/storage/storage';
import { PageAnswer } from './page-answer';

/** The last answers of pages, so that a page opened again shows at once what it showed last. */
export interface PageCache {
  deliver<T>(url: string, scope: string, fresh: Promise<T>): PageAnswer<T>;
}

declare global {
  interface Window {
    LmrPageLast?: PageCache;
  }
}

interface Entry {
  data: unknown;
  /** Whose answer it is; nothing for a guest. */
  user?: string;
}

const KEY = 'lmr_page_last_v1';
const MOST_URLS = 12;
const MOST_LETTERS = 180_000;

const PRIVATE_PATH =
  /(?:^|\/)api\/(?:get-profile|user-behavior-(?:dates|log)|app-users|list-invitees|promoter-(?:list|mine|applies)|square\/applies|library\/(?:history|favorites)|follow-read\/list)\.php$/;
const PAGE_WORDS = [
  'home-',
  'catalog',
  'discover',
  'square',
  'moment',
  'history',
  'favorite',
  'works.php',
  'pool',
];

/** Answers that are private, or never asked for at the opening of a page. */
const UNKEPT_SCOPES = ['profile', 'play', 'prefetch', 'lyric-next'];

const isPrivatePath = (url: string) => PRIVATE_PATH.test(url.split(/[?#]/)[0]!);

/**
 * Addresses that are hardly ever asked for again: a work's sound, its neighbours in a list, and how
 * a list on screen goes on.
 */
const PASSING = /get_audio|[?&](?:(?:around_id|anchor_id|exclude)=|page=(?!1\b))/;

function isKept(url: string, scope: string): boolean {
  if (isPrivatePath(url) || PASSING.test(url)) return false;
  if (UNKEPT_SCOPES.includes(scope)) return false;
  return Boolean(scope) || PAGE_WORDS.some(word => url.includes(word));
}

function isGood(answer: unknown): boolean {
  const { success, _httpStatus } = (answer ?? { success: false }) as {
    success?: unknown;
    _httpStatus?: number;
  };
  return success !== false && !(_httpStatus && _httpStatus >= 400);
}

/** Nothing for a guest. Null while the page can't tell. */
function viewer(): string | undefined | null {
  const id = accountId();
  if (id) return String(id);
  return isAccountUnknown() ? null : undefined;
}

export function createPageCache(): PageCache {
  let entries: Map<string, Entry> | undefined;

  function load(): Map<string, Entry> {
    if (entries) return entries;
    const stored = readJson<Record<string, Entry>>(KEY, {}, isPlainObject);
    const readable = Object.entries(stored).filter(([url]) => !isPrivatePath(url));
    entries = new Map(readable);
    if (readable.length < Object.keys(stored).length) flushSoon();
    return entries;
  }

  function keep(url: string, data: unknown, user?: string): void {
    const length = JSON.stringify(data)?.length ?? Number.POSITIVE_INFINITY;
    if (length > MOST_LETTERS) return;
    const all = load();
    all.set(url, user ? { data, user } : { data });
    if (all.size > MOST_URLS) all.delete([...all.keys()][0]!);
    flushSoon();
  }

  const flushSoon = runSoon(() => {
    const started = performance.now();
    const text = JSON.stringify(Object.fromEntries(load()));
    const written = writeText(KEY, text);
    // A measurement. It names no outcome, so the log keeps it, under its default "fail".
    probe('page.last', {
      ms: Math.round(performance.now() - started),
      kb: written ? Math.round(text.length / 1024) : 0,
      n: load().size,
      key: 'page.last',
    });
  });

  return {
    deliver<T>(url: string, scope: string, fresh: Promise<T>) {
      const user = viewer();
      if (user === null || !isKept(url, scope)) return new PageAnswer(fresh);
      const kept = load().get(url);
      fresh.then(
        answer => isGood(answer) && viewer() === user && keep(url, answer, user),
        () => {},
      );
      // Only what is asked for is mended: at the start the others would cost more than all the rest here.
      const data = kept?.user === user ? mendAnswer(kept?.data) : undefined;
      return new PageAnswer(fresh, (data ?? undefined) as T | undefined);
    },
  };
}

export function installPageCache(): void {
  window.LmrPageLast = createPageCache();
}
