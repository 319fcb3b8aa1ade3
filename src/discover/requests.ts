/** How the discover tab and the search ask the server, and read what it says. */

import type { ServerAnswer } from '../kernel/request/request';
import { textOf } from '../kernel/text/ragged';
import { wholeNumber } from '../kernel/text/whole-number';
import type { WorkTrack } from '../kernel/work';

export interface Paging {
  page: number;
  totalPages: number;
  total: number;
}

export interface WorksPage extends ServerAnswer {
  items?: WorkTrack[];
  pagination?: { page?: number; total_pages?: number; total?: number };
}

export const apiUrl = (path: string) => `${window.LMR_CONTENT_CONFIG!.apiBase}/api/${path}`;
export const perPage = () => window.LMR_CONTENT_CONFIG!.perPage || 30;

export async function ask<T extends object>(url: string): Promise<Partial<T>> {
  return (await window.LumoraNativeApp!.fetchJson<T>(url)) ?? {};
}

/** A refusal holds no rows either, and must not pass for an empty list. */
export async function askRows<T extends object>(url: string): Promise<Partial<T>> {
  const answer = await ask<T & ServerAnswer>(url);
  if (answer.success === false) throw new Error(answer.message);
  return answer;
}

/** `paint` runs twice when an answer of last time was kept; then a failure goes unheard. */
export function loadBlock<T extends object>(
  url: string,
  priority: 0 | 1,
  paint: (answer: Partial<T>) => void,
  failed: (error: unknown) => void,
): Promise<void> {
  return window.LmrFetchLane!.run(url, priority, () => askRows<T>(url), 'discover').show(paint, failed);
}

export const trimmed = (value: unknown) => textOf(value).trim();
export const listOf = <T>(value: T[] | null | undefined): T[] => (Array.isArray(value) ? value : []);

export function pagingOf({ pagination }: Partial<WorksPage>, asked: number): Paging {
  return {
    page: wholeNumber(pagination?.page) || asked,
    totalPages: wholeNumber(pagination?.total_pages) || 1,
    total: wholeNumber(pagination?.total),
  };
}
