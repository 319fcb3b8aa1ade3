import { isPlainObject } from '../../kernel/is-plain-object';
import { flag } from '../../kernel/probe';
import { readJson } from '../../kernel/storage/storage';
import { ENTRY_STAMP_KEY } from '../../kernel/storage/stored-keys';

const MARK = 'lumoraNativePlayer';
const SOURCES = /lumoraNativePlayer|js-02-native-player/;
const MOST_NAMES = 24;

const bare = (address: string) => address.split(/[?#]/, 1)[0]!;

/** How the script of the native player came to the page, for the day that it doesn't. */
export function nativePlayerScriptDiag() {
  const scripts = [...document.scripts];
  const sources = scripts.map(script => script.getAttribute('src') ?? '');
  const own = sources.filter(source => SOURCES.test(source));
  // Only scripts can bear the mark, and the whole page as text would cost the start dearly.
  const marked = scripts.filter(script => [...script.attributes].some(({ value }) => value.includes(MARK)));
  const stamp = readJson<Record<string, unknown>>(ENTRY_STAMP_KEY, {}, isPlainObject);
  const names = sources.slice(0, MOST_NAMES).map(source => bare(source).split('/').pop() || 'inline');
  return {
    npTag: own.length,
    npSrc: own[0]?.slice(0, 120) ?? '',
    scriptN: scripts.length,
    jsNames: names.join(),
    headHasNp: flag(marked.some(script => document.head.contains(script))),
    htmlHasNp: flag(marked.length),
    entry: bare(location.href).slice(-80) || String(stamp['entry'] ?? ''),
    otaSrc: String(stamp['source'] ?? ''),
    otaRev: String(stamp['revision'] ?? ''),
  };
}
