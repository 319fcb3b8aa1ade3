/** How many works the whole site holds, and their length, above the profile. */
import { flag, probe } from '../../kernel/probe';
import type { ServerAnswer } from '../../kernel/request/request';
import { readText, writeJson } from '../../kernel/storage/storage';
import { wholeNumber } from '../../kernel/text/whole-number';
import { paintWorkStatistics, STORED } from './work-statistics';

interface Answer extends ServerAnswer {
  work_count?: number;
  hours?: number;
  minutes?: number;
  seconds?: number;
  total_seconds?: number;
  stat_from?: string;
}

declare global {
  interface Window {
    /** An early script may hand over a request that it has started. */
    __lmrWorkStatBoot?: { t0?: number; req?: Promise<Answer | null> };
  }
}

const PROBE = 'profile.work-stat';

/** The kept numbers stay when no new ones come. Never rejects. */
export async function loadLibrarySize(): Promise<void> {
  const { t0: askedAt = Date.now(), req } = window.__lmrWorkStatBoot ?? {};
  window.__lmrWorkStatBoot = undefined;
  const hadCache = readText(STORED) ? 1 : 0;
  const meta = () => ({ ms: Date.now() - askedAt, hadCache, boot: flag(req) });
  paintWorkStatistics();
  try {
    const answer = await (req ?? window.LumoraNativeApp!.fetchJson<Answer>('api/work-statistics.php'));
    if (!answer?.success) throw new Error(answer?.message || '统计加载失败');
    const { work_count, hours, minutes, seconds, total_seconds } = answer;
    const [c, h, m, s, sec] = [work_count, hours, minutes, seconds, total_seconds].map(wholeNumber);
    writeJson(STORED, { c, h, m, s });
    // Not read back from the storage, which may be full.
    paintWorkStatistics({ c, h, m, s });
    const from = answer.stat_from || 'miss';
    probe(PROBE, { reason: from, key: from, count: c, sec, ...meta() });
  } catch (error) {
    const { message, httpStatus: http = -1 } = error as Error & { httpStatus?: number };
    probe(PROBE, { reason: 'fail', key: 'fail', http, status: http, message, ...meta() });
  }
}
