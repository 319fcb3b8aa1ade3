/** What the server sends is not what the types say: a database gives null for an empty text, and numbers as text. */
import { isPlainObject } from '../is-plain-object';

/** A text or a number as text; anything else is empty. */
export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

/** A number, also one given as text; anything else is 0. */
export function numberOf(value: unknown): number {
  const number = Number(textOf(value));
  return Number.isFinite(number) ? number : 0;
}

/** true, 1 and "1"; "0" is off. */
export const flagOf = (value: unknown): boolean => value === true || numberOf(value) === 1;

/** The records of what should be a list of them. */
export function rowsOf<Row extends object>(list: readonly Row[] | null | undefined): Row[];
export function rowsOf(list: unknown): Record<string, unknown>[];
export function rowsOf(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isPlainObject) : [];
}
