/**
 * The app's data directory, kept in the browser's private file system, and the addresses
 * under which the page loads what lies in it.
 */
const DATA_URI = 'file:///data/lumora/';
const PACKAGE_URI = 'file:///android_asset/public/app/lumora/';
const FILE_MARK = '#/_lumora_file_/';

/** Path → address of the file in page memory; the conversion can't wait for the file system. */
const addresses = new Map<string, string>();
let known: Promise<void> | null = null;

async function root(): Promise<FileSystemDirectoryHandle> {
  return (await navigator.storage.getDirectory()).getDirectoryHandle('lumora-data', { create: true });
}

function split(path: string): { folders: string[]; name: string } {
  const parts = path.split('/').filter(part => part && part !== '.');
  if (parts.includes('..')) throw new Error(`Outside the data directory: ${path}`);
  return { folders: parts.slice(0, -1), name: parts[parts.length - 1] ?? '' };
}

async function folder(names: string[], create = false): Promise<FileSystemDirectoryHandle> {
  let at = await root();
  for (const name of names) at = await at.getDirectoryHandle(name, { create });
  return at;
}

function remember(path: string, file: File): void {
  const old = addresses.get(path);
  if (old) URL.revokeObjectURL(old);
  addresses.set(path, URL.createObjectURL(file));
}

async function readAddresses(at: FileSystemDirectoryHandle, path: string): Promise<void> {
  for await (const [name, entry] of at.entries()) {
    if (entry.kind === 'directory')
      await readAddresses(entry as FileSystemDirectoryHandle, `${path}${name}/`);
    else remember(path + name, await (entry as FileSystemFileHandle).getFile());
  }
}

/** Settles once every file has its address. */
export function openDataFolder(): Promise<void> {
  known ??= root().then(at => readAddresses(at, ''));
  return known;
}

export async function readFile(path: string): Promise<File> {
  const { folders, name } = split(path);
  return (await (await folder(folders)).getFileHandle(name)).getFile();
}

export async function writeFile(path: string, content: Blob | string): Promise<void> {
  await openDataFolder();
  const { folders, name } = split(path);
  const handle = await (await folder(folders, true)).getFileHandle(name, { create: true });
  const writing = await handle.createWritable();
  await writing.write(content);
  await writing.close();
  remember([...folders, name].join('/'), await handle.getFile());
}

export async function makeFolder(path: string): Promise<void> {
  const { folders, name } = split(path);
  await folder(name ? [...folders, name] : folders, true);
}

export async function removePath(path: string): Promise<void> {
  const { folders, name } = split(path);
  await (await folder(folders)).removeEntry(name, { recursive: true });
  const removed = [...folders, name].join('/');
  for (const [known, address] of addresses) {
    if (known !== removed && !known.startsWith(`${removed}/`)) continue;
    URL.revokeObjectURL(address);
    addresses.delete(known);
  }
}

export async function isFolder(path: string): Promise<boolean> {
  const { folders, name } = split(path);
  return folder([...folders, name]).then(
    () => true,
    () => false,
  );
}

export function toUri(path: string): string {
  const { folders, name } = split(path);
  return DATA_URI + [...folders, name].map(encodeURIComponent).join('/');
}

/** The address under which the page loads a `file:` address; empty when nothing lies there. */
export function toPageAddress(uri: string): string {
  if (uri.startsWith(PACKAGE_URI)) return `/lumora/${uri.slice(PACKAGE_URI.length)}`;
  if (!uri.startsWith(DATA_URI)) return '';
  const path = uri.slice(DATA_URI.length).split('/').map(decodeURIComponent).join('/');
  const address = addresses.get(path);
  return address ? address + FILE_MARK + encodeURIComponent(`data/lumora/${path}`) : '';
}

export async function pageAddress(uri: string): Promise<string> {
  await openDataFolder();
  return toPageAddress(uri);
}

export async function toBase64(file: Blob): Promise<string> {
  const url = await new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
  return url.slice(url.indexOf(',') + 1);
}

export function fromBase64(base64: string): Blob {
  const bytes = Uint8Array.from(atob(base64), char => char.charCodeAt(0));
  return new Blob([bytes]);
}
