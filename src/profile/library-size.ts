/** How many works the whole site holds, and their length, above the profile. */
import { paintWorkStatistics } from '../boot/app-page/work-statistics';
import { probe } from '../kernel/probe';
import type { ServerAnswer } from '../kernel/request';
import { readText, writeJson } from '../kernel/storage';

/**
 * Gets the number of works on the site and their total length, and keeps both under one storage
 * key. It paints once before the request and again after storing the answer. Success and failure
 * each end in a probe with the time taken.
 */
interface Answer extends ServerAnswer {
  work_count?: number;
  hours?: number;
  minutes?: number;
  seconds?: number;
  total_seconds?: number;
  stat_from?: string;
}

const STORED = 'lmr_work_stat_v1';
const PROBE = 'profile.work-stat';

/** The kept numbers stay when no new ones come. Never rejects. */
export async function loadLibrarySize(): Promise<void> {
  const askedAt = Date.now();
  // Read before the request, since a successful answer fills the same key.
  const hadCache = readText(STORED) ? 1 : 0;
  // A function, so that the time is measured when the probe goes out and not when the request
  // starts.
  const meta = () => ({ ms: Date.now() - askedAt, hadCache, boot: 0 });
  paintWorkStatistics();
  try {
    const answer = await window.LumoraNativeApp!.fetchJson<Answer>('api/work-statistics.php');
    if (!answer?.success) throw new Error(answer?.message || '统计加载失败');
    const {
      work_count: c = 0,
      hours: h = 0,
      minutes: m = 0,
      seconds: s = 0,
      total_seconds: sec = 0,
    } = answer;
    writeJson(STORED, { c, h, m, s });
    paintWorkStatistics();
    const from = answer.stat_from || 'miss';
    probe(PROBE, { reason: from, key: from, count: c, sec, ...meta() });
  } catch (error) {
    // An error without a status, such as the one thrown above for a refusal, is reported as -1.
    const { message, httpStatus: http = -1 } = error as Error & { httpStatus?: number };
    probe(PROBE, { reason: 'fail', key: 'fail', http, status: http, message, ...meta() });
  }
}
