/** Opening, closing and dressing the page never stops what the user listens to. */
import { pause } from '../../kernel/pause';
import { probe } from '../../kernel/probe';
import type { PlayerCore } from '../core/player-core';

type Moment = 'open' | 'close' | 'mode';

const CHECK_MS = 480;

export function keepWorkPlaying(core: PlayerCore, moment: Moment): void {
  // The page's own element only the system silences, for a call or another app.
  if (core._usingNative) core.resumeIfWanted();
  void checkPlaying(core, moment);
}

async function checkPlaying(core: PlayerCore, moment: Moment): Promise<void> {
  const changesMode = moment === 'mode';
  if (!changesMode && !core.wantsPlaying()) return;
  await pause(CHECK_MS);
  const want = core.wantsPlaying();
  const { playing } = core.getState();
  if (!changesMode && (!want || playing)) return;
  probe('player-keep.play', {
    reason: want ? (playing ? 'ok' : 'halted') : 'want-off',
    phase: moment,
    want: Number(want),
    playing: Number(playing),
    usingNative: Number(core._usingNative),
    htmlPaused: Number(core.audio.paused),
    overlayOn: Number(document.documentElement.classList.contains('lmr-native-player-ui')),
    bgOn: window.LmrZanferPluginRunner?.getLeftoverBgAudio() ?? '',
    key: moment,
  });
}

/** The sheet lies still over the app, which needn't be drawn any longer. */
export function setSheetSettled(settled: boolean): void {
  document.documentElement.classList.toggle('lmr-player-sheet-settled', settled);
}

/** Whoever painted the page itself would flash behind the moving sheet. */
export function reportBodyPaint(moment: 'open' | 'close'): void {
  const bg = document.body.style.backgroundColor;
  if (bg) probe(`player-sheet.${moment}`, { reason: 'body-paint', key: moment, bg: bg.slice(0, 40) });
}
