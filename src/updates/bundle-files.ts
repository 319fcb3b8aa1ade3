/** The files of a bundle as its index lists them. The build and the stand-in shell go by the same rules. */
import { revNum } from './revision.ts';

export interface FileRow {
  path: string;
  size: number;
  /** SHA-256. */
  hash: string;
  /** The revision in which the file last changed. */
  v: string;
}

export interface BundleIndex {
  revision: string;
  files: FileRow[];
}

export const PAGE_FILE = 'index.html';
export const INDEX_FILE = 'asset-index.json';
export const MANIFEST_FILE = 'ota-manifest.json';
export const OTA_HEAVY_MAX_BYTES = 2 * 1024 * 1024;

/** Whether the path stays inside the bundle's folder. */
export function isSafePath(path: string): boolean {
  if (path === MANIFEST_FILE || /[:\p{Cc}]/u.test(path)) return false;
  return path.split(/[\\/]/).every(segment => !['', '.', '..'].includes(segment));
}

export const isOtaSkipRel = (path: string): boolean => /\.(md|markdown)$|(^|\/)\.gitkeep$/i.test(path);

/** Too large to pass through the web view as text. Only an archive brings such files. */
export function isOtaHeavyAsset({ path, size }: Pick<FileRow, 'path' | 'size'>): boolean {
  if (/^fonts\/.*\.(ttf|otf|woff2?)$|^zanfer-assets\/images\/splash\/.*\.gif$/i.test(path)) return true;
  return !path.startsWith('zanfer-assets/images/') && size > OTA_HEAVY_MAX_BYTES;
}

export const wantOtaRow = (row: FileRow): boolean => !isOtaSkipRel(row.path) && !isOtaHeavyAsset(row);

export const filesMap = (index: BundleIndex | null): Map<string, FileRow> =>
  new Map(index?.files.map(row => [row.path, row]));

export function hasChanged(local: FileRow | undefined, remote: FileRow): boolean {
  if (!local) return true;
  return local.hash && remote.hash ? local.hash !== remote.hash : revNum(remote.v) > revNum(local.v);
}

export function listFilesToDownload(local: BundleIndex | null, remote: BundleIndex): FileRow[] {
  const known = filesMap(local);
  return remote.files.filter(row => wantOtaRow(row) && hasChanged(known.get(row.path), row));
}

/** An index from outside, with every row in its proper form. A bare path names nothing to fetch. */
export function toIndex(given: unknown): BundleIndex {
  const { revision, files } = (given ?? {}) as { revision?: unknown; files?: unknown };
  const rows: Partial<FileRow>[] = Array.isArray(files)
    ? files.filter(row => row && typeof row === 'object')
    : [];
  return {
    revision: String(revNum(revision)),
    files: rows
      .filter(({ path }) => path)
      .map(({ path, size, hash, v }) => ({
        path: String(path).replace(/\\/g, '/'),
        size: Number(size) || 0,
        hash: String(hash ?? '')
          .toLowerCase()
          .replace(/^sha256:/, ''),
        v: String(v ?? ''),
      })),
  };
}
