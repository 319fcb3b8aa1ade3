import { NO_NETWORK } from '../../kernel/request/request';
import { toast } from '../../kernel/toast';
import type { CheckOutcome } from '../outcome';

/** What the user hears of a check that they asked for. The rest shows by itself. */
export function tellOutcome(outcome: CheckOutcome): void {
  if (outcome === 'offline') toast(NO_NETWORK);
  if (outcome !== 'latest') return;
  // Without the list of shells nobody knows whether there is a newer one.
  if (window.LmrNativeApk!.apkGate.unanswered) window.LmrNativeOta!.showOtaErrorBanner('no version list');
  else window.LmrProfileCenter?.showLatestBubble();
}
