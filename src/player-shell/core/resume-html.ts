import { isIgnorableStart, startError } from './html-engine';
import type { PlayerCore } from './player-core';

const END_S = 0.25;

/** Goes on with the element's track, from its start when it had ended. */
export async function resumeHtml(core: PlayerCore): Promise<boolean> {
  const { audio } = core;
  if (audio.ended || audio.duration - audio.currentTime <= END_S) audio.currentTime = 0;
  if (!audio.paused) return true;
  try {
    await audio.play();
    return true;
  } catch (error) {
    if (!isIgnorableStart(error)) core.emit('error', startError(error, '无法自动播放，请点击播放'));
    return false;
  }
}
