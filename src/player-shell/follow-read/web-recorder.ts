/** The recorder of a browser, and of a shell without one of its own: it keeps nothing but uploads at once. */
import { probe } from '../../kernel/probe';
import { TAKE_UPLOAD_PATH } from '../../kernel/request/address';
import type { ServerAnswer } from '../../kernel/request/request';
import { upload } from '../../kernel/request/upload';
import { reportGaps } from './gap-report';
import { createPartRecorder } from './part-recorder';
import type { RecordingDevice, SavedTake } from './recorder';
import { toWav, uploadForm } from './wav';

/** Ten minutes of reading are some 20 MB: it takes as long as it takes, while anything moves. */
const SILENCE_MS = 30_000;

export function createWebRecorder(host: {
  onVoice(level: number): void;
  onSilenced(): void;
}): RecordingDevice {
  return createPartRecorder({
    ...host,
    onMicrophoneLost: reason => probe('follow-read.webmic', { reason, key: `webmic-${reason}` }),
    async deliver(take, { recorded, whole, lengthsMs }) {
      reportGaps(recorded, whole, lengthsMs);
      const { absApi, parseJsonResponse } = window.LmrNativeConfig!;
      const { text, status } = await upload(
        absApi(TAKE_UPLOAD_PATH),
        uploadForm(take, toWav(whole)),
        SILENCE_MS,
      );
      const answer = await parseJsonResponse<SavedTake & ServerAnswer>(new Response(text, { status }));
      if (answer?.success !== true) throw new Error(answer?.message || '没保存成功');
      return { ...answer, ok: 1 };
    },
  });
}
