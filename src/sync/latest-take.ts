import { isOn, type NativeFlag } from '../kernel/native-bridge';
import { wholeNumber } from '../kernel/text/whole-number';
import type { WorkId } from '../kernel/work';

interface Answer {
  has?: NativeFlag;
  latest_id?: WorkId;
}

/** The user's newest recording of a work, as the server knows it; 0 without one. */
export async function latestTake(workId: WorkId = 0): Promise<number> {
  const path = `api/follow-read/has.php?work_id=${encodeURIComponent(workId)}`;
  const answer = await window.LumoraNativeApp!.fetchJson<Answer>(path);
  return isOn(answer?.has) ? wholeNumber(answer?.latest_id) : 0;
}
