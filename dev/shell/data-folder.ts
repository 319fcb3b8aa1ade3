/** The app's data directory, kept in the browser, and the addresses under which the page loads what lies in it. */
import { bytesOfBase64 } from '../../src/kernel/text/base64';
import { answerOf, below, type Entry, entriesIn, inStore, readEntry } from './data-store';

const DATA_URI = 'file:///data/lumora/';
const PACKAGE_URI = 'file:///android_asset/public/app/lumora/';
/**
 * Put behind an object address as its fragment, which tells the file's path without changing what
 * is loaded.
 */
const FILE_MARK = '#/_lumora_file_/';
/** A worker serves this folder under its own name, so that a page can start from it. */
const COPIES = 'lumora-ota/';

/** Path → address of the file in page memory; the conversion can't wait for the database. */
const addresses = new Map<string, string>();
let known: Promise<void> | null = null;

/**
 * The one spelling of a path that serves as key: "a//./b/" becomes "a/b", and the data directory
 * itself is the empty string. Any ".." is refused, even one that would stay inside.
 */
function clean(path: string): string {
  const parts = path.split('/').filter(part => part && part !== '.');
  if (parts.includes('..')) throw new Error(`Outside the data directory: ${path}`);
  return parts.join('/');
}

const notFound = (path: string) => new DOMException(`Nothing lies at ${path}`, 'NotFoundError');

/**
 * Brings the address in line with the stored entry. The old object address is revoked to free its
 * memory, so whoever still holds it can't load from it again. Folders get no address, nor do the
 * copies, which the worker serves.
 */
function remember(path: string, entry: Entry): void {
  URL.revokeObjectURL(addresses.get(path) ?? '');
  addresses.delete(path);
  if (entry && !path.startsWith(COPIES)) addresses.set(path, URL.createObjectURL(entry));
}

/** Settles once every file has its address. */
export function openDataFolder(): Promise<void> {
  // Assigned at the first call, so that all callers wait for the same reading.
  known ??= inStore('readonly', files => entriesIn(files, below(''))).then(entries => {
    for (const [path, entry] of entries) remember(path, entry);
  });
  return known;
}

export async function serveCopies(): Promise<void> {
  const { installing, waiting } = await navigator.serviceWorker.register('/dev/shell/data-worker.js', {
    scope: `/${COPIES}`,
  });
  // Neither is there when an earlier worker is already active, and then there is nothing to wait
  // for.
  const worker = installing ?? waiting;
  while (worker && ['installing', 'parsed', 'activating'].includes(worker.state)) {
    await new Promise(resolve => worker.addEventListener('statechange', resolve, { once: true }));
  }
}

export async function readFile(path: string): Promise<File> {
  const entry = await readEntry(clean(path));
  if (!entry) throw notFound(path);
  return new File([entry], path.slice(path.lastIndexOf('/') + 1), { type: entry.type });
}

async function put(path: string, entry: Entry): Promise<void> {
  // The first reading must be over; otherwise it could later put an older entry's address over the
  // new one.
  await openDataFolder();
  await inStore('readwrite', files => answerOf(files.put(entry, path)));
  remember(path, entry);
}

export async function writeFile(path: string, content: Blob | string): Promise<void> {
  await put(clean(path), typeof content === 'string' ? new Blob([content]) : content);
}

export async function makeFolder(path: string): Promise<void> {
  await put(clean(path), null);
}

/** The file, or the folder with all that lies in it. */
async function treeAt(files: IDBObjectStore, path: string): Promise<[string, Entry][]> {
  // Two ranges, because a neighbour such as "a-b" sorts between "a" and "a/": a single range
  // across both would take it along.
  return [...(await entriesIn(files, IDBKeyRange.only(path))), ...(await entriesIn(files, below(path)))];
}

/** Takes a file or folder away, and puts it at `to` if that is given. */
async function take(from: string, to?: string): Promise<void> {
  await openDataFolder();
  // Checks and changes share one transaction, so nothing can slip in between them. Only its own
  // requests may be awaited inside, as a transaction ends when it is left idle.
  const changes = await inStore('readwrite', async files => {
    const tree = await treeAt(files, from);
    if (!tree.length) throw notFound(from);
    // Refuses a target that has anything below it; a single file at the target is replaced.
    if (to && (await answerOf(files.count(below(to))))) throw new Error(`A folder lies at ${to}`);
    // Moving "old" to "new" turns "old/x.mp3" into "new" + "/x.mp3", and the entry of the folder
    // itself into "new".
    const moved = to ? tree.map(([path, entry]) => [to + path.slice(from.length), entry] as const) : [];
    // Deleted first, so that a file moved onto its own path survives. The list of changes keeps
    // the same order for the addresses.
    for (const [path] of tree) files.delete(path);
    for (const [path, entry] of moved) files.put(entry, path);
    return [...tree.map(([path]) => [path, null] as const), ...moved];
  });
  for (const [path, entry] of changes) remember(path, entry);
}

export const removePath = async (path: string): Promise<void> => take(clean(path));

export async function movePath(from: string, to: string): Promise<void> {
  // The page may start from this folder next, so the worker that serves it has to be there first.
  if (clean(to) === `${COPIES}current`) await serveCopies();
  await take(clean(from), clean(to));
}

export async function isFolder(path: string): Promise<boolean> {
  const inside = await inStore('readonly', files => answerOf(files.count(below(clean(path)))));
  // Null is a folder made on purpose; undefined, where nothing lies, doesn't count.
  return inside > 0 || (await readEntry(clean(path))) === null;
}

export async function listFolder(path: string): Promise<{ name: string; type: 'file' | 'folder' }[]> {
  if (!(await isFolder(path))) throw notFound(path);
  const range = below(clean(path));
  const types = new Map<string, 'file' | 'folder'>();
  for (const [inner, entry] of await inStore('readonly', files => entriesIn(files, range))) {
    // For "music", the key "music/a/b.mp3" leaves "a/b.mp3": the name is "a", and the rest shows
    // that it is a folder. Further files in it set the same map entry again.
    const [name = '', ...deeper] = inner.slice(range.lower.length).split('/');
    types.set(name, entry && !deeper.length ? 'file' : 'folder');
  }
  return [...types].map(([name, type]) => ({ name, type }));
}

export function toUri(path: string): string {
  // Encoded part by part, so that the slashes between them remain.
  return DATA_URI + clean(path).split('/').map(encodeURIComponent).join('/');
}

/** The address under which the page loads a `file:` address; empty when nothing lies there. */
export function toPageAddress(uri: string): string {
  if (uri.startsWith(PACKAGE_URI)) return `/lumora/${uri.slice(PACKAGE_URI.length)}`;
  if (!uri.startsWith(DATA_URI)) return '';
  const path = uri.slice(DATA_URI.length).split('/').map(decodeURIComponent).join('/');
  // Stays encoded, since the worker decodes the path itself.
  if (path.startsWith(COPIES)) return `${location.origin}/${uri.slice(DATA_URI.length)}`;
  const address = addresses.get(path);
  return address ? address + FILE_MARK + encodeURIComponent(`data/lumora/${path}`) : '';
}

export async function pageAddress(uri: string): Promise<string> {
  // Before the first reading is over, toPageAddress would give an empty string for stored files.
  await openDataFolder();
  return toPageAddress(uri);
}

export const fromBase64 = (base64: string): Blob => new Blob([bytesOfBase64(base64)]);
