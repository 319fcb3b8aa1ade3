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

async function countOn(): Promise<number> {
  const stored = await nativePlugin('Preferences', 'get')?.get({ key: COUNT_KEY });
  const count = (Number(stored?.value) || 0) + 1;
  await savePreference(COUNT_KEY, String(count));
  return count;
}

/** Answers whether the copy in use is to be given up. A store that is silent must not keep the app shut. */
export async function countStart(): Promise<boolean> {
  writeText(FIRST_PAGE_KEY, '1', 'session');
  return Number(await withinOrNull(STORE_MS, countOn())) >= GIVEN_UP_AT;
}

export const forgetStarts = () => withinOrNull(STORE_MS, savePreference(COUNT_KEY, '0'));
