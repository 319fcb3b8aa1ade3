/** Notes an update that lies on the phone. The page stays, and keeps running the code it started with. */
import { emitPageEvent } from '../../kernel/page-events';
import { flag, probe } from '../../kernel/probe';
import type { OtaEntry } from '../outcome';
import { isRunningFromOtaDir } from '../places';
import { runningRevision, setDiskRevision } from '../revision';
import type { PageRevision } from './page-revision';

export interface StayContext extends Pick<PageRevision, 'persistEntryMetaHot' | 'pendingAfterApply'> {
  refreshBuildInfoUi(): void;
}

declare global {
  interface Window {
    LmrShellOtaStay?: { applyOtaDiskStay: typeof applyOtaDiskStay };
  }
}

function applyOtaDiskStay(page: StayContext, result: OtaEntry, from = 'bg'): void {
  const { revision } = result;
  page.persistEntryMetaHot(result);
  if (revision) setDiskRevision(revision);
  const pending = flag(page.pendingAfterApply(result));
  probe('ota.stay', {
    reason: 'disk-applied',
    key: `stay-${revision || 0}`,
    rev: revision || 0,
    already: runningRevision(),
    onOta: flag(isRunningFromOtaDir()),
    didDownload: flag(result.didDownload),
    replace: 0,
    needReload: pending,
    pendingBtn: pending,
    from,
    empty: flag(!revision),
  });
  page.refreshBuildInfoUi();
  window.LmrProfileCenter?.paintUpdateDots();
  emitPageEvent('lmr-update-applied');
}

export function installUpdateStay(): void {
  window.LmrShellOtaStay = { applyOtaDiskStay };
}
