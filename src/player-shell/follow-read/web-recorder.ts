/** The recorder of a browser, and of a shell without one of its own: it keeps nothing but uploads at once. */
import { probe } from '../../kernel/probe';
import { TAKE_UPLOAD_PATH } from '../../kernel/request/address';
import type { ServerAnswer } from '../../kernel/request/request';
import { reportGaps } from './gap-report';
import { createPartRecorder } from './part-recorder';
import type { RecordingDevice, SavedTake } from './recorder';
import { toWav, uploadForm } from './wav';

export function createWebRecorder(host: {
  onVoice(level: number): void;
  onSilenced(): void;
}): RecordingDevice {
  return createPartRecorder({
    ...host,
    onMicrophoneLost: reason => probe('follow-read.webmic', { reason, key: `webmic-${reason}` }),
    async deliver(take, { recorded, whole, lengthsMs }) {
      reportGaps(recorded, whole, lengthsMs);
      const request = { method: 'POST', body: uploadForm(take, toWav(whole)) };
      const answer = await window.LumoraNativeApp!.fetchJson<SavedTake & ServerAnswer>(
        TAKE_UPLOAD_PATH,
        request,
      );
      if (answer?.success !== true) throw new Error(answer?.message || '没保存成功');
      return { ...answer, ok: 1 };
    },
  });
}
