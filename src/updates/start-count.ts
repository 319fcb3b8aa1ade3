/**
 * How many starts in a row came to nothing. The package's first page counts them, as it alone runs whatever
 * an update has brought. Every edition of the app's page has to take the count away, under these very names.
 */
import { nativePlugin, savePreference } from '../kernel/native-bridge';
import { withinOrNull } from '../kernel/request/within';
import { writeText } from '../kernel/storage/storage';

/** In the phone's own store: what a page has just written is lost with it when the phone ends the app. */
const COUNT_KEY = 'lmr_unfinished_starts_v1';
const GIVEN_UP_AT = 3;
const STORE_MS = 2000;

/** "1": the start has not gone on from its first page to another. For the session only. */
export const FIRST_PAGE_KEY = 'lmr_start_first_page_v1';

const save = (count: number) => savePreference(COUNT_KEY, String(count));

/** The count before this start, once that is known. */
let before: number | undefined;
let isLeft = false;

async function countOn(): Promise<number> {
  const stored = await nativePlugin('Preferences', 'get')?.get({ key: COUNT_KEY });
  before = Number(stored?.value) || 0;
  if (isLeft) return before;
  await save(before + 1);
  return before + 1;
}

/**
 * For a user who leaves the first page: they haven't met the copy, so this start says nothing about it. Those
 * before it still count, or a broken copy would last for as long as its user is impatient.
 */
export function leaveUncounted(): void {
  isLeft = true;
  if (before !== undefined) void withinOrNull(STORE_MS, save(before));
}

/** Answers whether the copy in use is to be given up. A store that is silent must not keep the app shut. */
export async function countStart(): Promise<boolean> {
  writeText(FIRST_PAGE_KEY, '1', 'session');
  return Number(await withinOrNull(STORE_MS, countOn())) >= GIVEN_UP_AT;
}

export const forgetStarts = () => withinOrNull(STORE_MS, save(0));
