import { mendAnswer } from '../request/mend-answer';

/**
 * Stored values that may be missing, damaged or refused (full storage, private mode).
 * Reads fall back, writes answer whether they succeeded; nothing here throws.
 */
export type Area = 'local' | 'session';

function open(area: Area): Storage {
  return area === 'local' ? window.localStorage : window.sessionStorage;
}

export function readText(key: string, fallback = '', area: Area = 'local'): string {
  try {
    return open(area).getItem(key) ?? fallback;
  } catch {
    return fallback;
  }
}

export function writeText(key: string, value: string, area: Area = 'local'): boolean {
  try {
    open(area).setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

export function removeStored(key: string, area: Area = 'local'): void {
  try {
    open(area).removeItem(key);
  } catch {
    // Storage that refuses access holds nothing to remove.
  }
}

export function storedKeys(area: Area = 'local'): string[] {
  try {
    return Object.keys(open(area));
  } catch {
    return [];
  }
}

/** `accept` decides whether the parsed value has the expected form. */
export function readJson<T>(
  key: string,
  fallback: T,
  accept: (value: unknown) => boolean = value => value !== null,
  area: Area = 'local',
): T {
  const text = readText(key, '', area);
  if (!text) return fallback;
  try {
    const value: unknown = JSON.parse(text);
    return accept(value) ? (value as T) : fallback;
  } catch {
    return fallback;
  }
}

/** For what was stored as the server sent it, perhaps by a version that took it on trust. */
export function readAnswer<T>(
  key: string,
  fallback: T,
  accept: (value: unknown) => boolean,
  area: Area = 'local',
): T {
  const value = mendAnswer(readJson<unknown>(key, null, undefined, area));
  return value !== null && accept(value) ? (value as T) : fallback;
}

export function writeJson(key: string, value: unknown, area: Area = 'local'): boolean {
  return writeText(key, JSON.stringify(value), area);
}

export function readNumber(key: string, fallback = 0, area: Area = 'local'): number {
  const text = readText(key, '', area).trim();
  const value = Number(text);
  return text && Number.isFinite(value) ? value : fallback;
}
