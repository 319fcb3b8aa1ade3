/** Revisions of the bundle, version names of the shell, and the line that shows both. */

declare global {
  interface Window {
    /** The revision that the page runs or, after an update, the one that was written. */
    __LMR_OTA_REVISION__?: string;
    /** The revision that the page started with; unset until it is known. */
    __LMR_PAGE_BOOT_REV__?: string;
    /** The newest revision that the server has offered. */
    __LMR_OTA_REMOTE_REV__?: string;
  }
}

/** Unix seconds; older servers wrote milliseconds. 0 is no revision. */
export function revNum(revision: unknown): number {
  const digits = String(revision ?? '').replace(/\D/g, '');
  return Math.floor(Number(digits) / (digits.length >= 13 ? 1000 : 1));
}

/** What the page runs, however many updates are written meanwhile; 0 until it is known. */
export const runningRevision = (): number => revNum(window.__LMR_PAGE_BOOT_REV__);
/** What was last found or written on the disk. Above the running one, it waits for a reload. */
export const diskRevision = (): number => revNum(window.__LMR_OTA_REVISION__);
export const serverRevision = (): number => revNum(window.__LMR_OTA_REMOTE_REV__);

export function setDiskRevision(revision: string | number): void {
  window.__LMR_OTA_REVISION__ = String(revision);
  window.LumoraCrashLog?.register?.('ota.revision', String(revision));
}

/** "v1.3.6 / 400" → "1.3.6". */
export function cleanShellName(name: unknown): string {
  return String(name ?? '')
    .replace(/^v/i, '')
    .replace(/\s*\/\s*\d+\s*$/, '')
    .trim();
}

/** "v1.3.6"; empty for a name that is only a build number. */
export function shellLabel(name: unknown): string {
  const clean = cleanShellName(name);
  return /^\d*$/.test(clean) ? '' : `v${clean}`;
}

const joined = (label: string, revision: unknown) => [label, revNum(revision)].filter(Boolean).join(' / ');

/** "v1.3.6 / 1796196362"; empty without a proper name. */
export function formatShellOtaLine(name: unknown, revision: unknown): string {
  const label = shellLabel(name);
  return label && joined(label, revision);
}

/** The same line from whatever is known. */
export function anyVersionLine(name: unknown, revision: unknown): string {
  const clean = cleanShellName(name);
  return joined(clean && `v${clean}`, revision);
}
