/**
 * How many starts in a row came to nothing. The package's first page counts them, as it alone runs whatever
 * an update has brought. Every edition of the app's page has to take the count away, under these very names.
 */
import { savePreference } from '../kernel/native-bridge';
import { withinOrNull } from '../kernel/request/within';
import { writeText } from '../kernel/storage/storage';
import { readPreference } from './records';

/** In the phone's own store: what a page has just written is lost with it when the phone ends the app. */
const COUNT_KEY = 'lmr_unfinished_starts_v1';
const GIVEN_UP_AT = 3;
const STORE_MS = 2000;

/** "1": the start has not gone on from its first page to another. For the session only. */
export const FIRST_PAGE_KEY = 'lmr_start_first_page_v1';

/** Answers whether the copy in use is to be given up. */
export async function countStart(): Promise<boolean> {
  writeText(FIRST_PAGE_KEY, '1', 'session');
  const count = (Number(await readPreference(COUNT_KEY)) || 0) + 1;
  await withinOrNull(STORE_MS, savePreference(COUNT_KEY, String(count)));
  return count >= GIVEN_UP_AT;
}

export const forgetStarts = () => withinOrNull(STORE_MS, savePreference(COUNT_KEY, '0'));
