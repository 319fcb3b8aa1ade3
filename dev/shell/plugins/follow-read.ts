/*
 * Records takes through the part recorder, stores them as WAV files in the data folder and uploads
 * them from there. The recorder hands a finished take to `deliver`, which has to write the file
 * before `upload` reads it; `uploadPending` starts at `upload` with a file written earlier. A take
 * that isn't accepted comes back as pending with its path, so that it can be sent again.
 */
import type { FollowReadSaved, FollowReadUpload } from '../../../src/kernel/native-bridge';
import { SESSION_HEADER } from '../../../src/kernel/request/own-servers';
import { createPartRecorder } from '../../../src/player-shell/follow-read/part-recorder';
import { toWav, uploadForm } from '../../../src/player-shell/follow-read/wav';
import type { MakePlugin } from '../context';
import { readFile, removePath, writeFile } from '../data-folder';

/**
 * Encoding keeps the key to one file name: `a/b` gives `a%2Fb.wav` instead of a folder.
 * Delivering, retrying and discarding all find the file through this path.
 */
const pathOf = (clientKey = '') => `follow-read/${encodeURIComponent(clientKey)}.wav`;

/** Records with the browser's microphone. A take lies in the data folder from before its upload until the server has it. */
export const followRead: MakePlugin<'LumoraFollowRead'> = ({ phone, natives }) => {
  async function upload(take: FollowReadUpload, wavPath: string): Promise<FollowReadSaved> {
    // Only a missing file becomes 'no-wav'; other reading errors pass on unchanged.
    const wav = await readFile(wavPath).catch(error => {
      throw error.name === 'NotFoundError' ? new Error('no-wav') : error;
    });
    const body = uploadForm(take, wav);
    const request = { method: 'POST', body, headers: { [SESSION_HEADER]: take.session } };
    // Offline no request is made. That, a failed request, an unreadable answer and a refusal all
    // end in the same pending result.
    const sent = phone.state.online ? natives.fetch(take.url, request) : undefined;
    const answer = await sent?.then(response => response.json()).catch(() => null);
    if (answer?.success !== true) return { ok: 0, pending: true, wavPath };
    // It may have been deleted on its way.
    await removePath(wavPath).catch(() => {});
    return { ok: 1, takeId: answer.take_id, compare_fail: answer.compare_fail };
  }

  const recorder = createPartRecorder({
    async deliver(take, { whole }) {
      const wavPath = pathOf(take.clientKey);
      await writeFile(wavPath, toWav(whole));
      return upload(take, wavPath);
    },
  });

  return {
    isAvailable: async () => ({ ok: true }),
    requestMic: recorder.requestMic,
    begin: ({ workId }) => recorder.begin(workId),
    pauseStart: async ({ cueI, durationMs, gen }) => ({
      ...(await recorder.pauseStart(cueI, durationMs, gen)),
    }),
    pauseStop: async ({ gen }) => ({ ...(await recorder.pauseStop(gen)) }),
    hasParts: recorder.hasParts,
    discard: recorder.discard,
    // The recorder's result is spread last, so an `ok` in it replaces the 1.
    save: async take => ({ ok: 1, ...(await recorder.save(take)) }),
    uploadPending: take => upload(take, take.wavPath ?? pathOf(take.clientKey)),
    // A take that never got its file is gone all the same.
    discardPending: ({ clientKey }) => removePath(pathOf(clientKey)).catch(() => {}),
  };
};
