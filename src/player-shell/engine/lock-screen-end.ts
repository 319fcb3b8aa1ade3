import { type EngineEnded, isOn } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { surface } from './cut-probe';

const WHY = {
  stale: '下一首地址过期了，先重签再播',
  dead: '锁屏没有下一首可播，当前曲结束',
};

/**
 * Whether the engine has gone on by itself at the end of a track, as it does while the page sleeps.
 * Then the page only takes its place in the queue, and must not go on a second time.
 */
export function settledByEngine(told: EngineEnded): boolean {
  const advanced = isOn(told.javaNext);
  const stuck = advanced && isOn(told.sameTrack);
  const settled = !stuck && (advanced || !isOn(told.last));
  const reason = settled ? 'ok' : stuck ? 'fail' : isOn(told.stale) ? 'stale' : 'dead';
  const flag = (value: EngineEnded['last']) => (isOn(value) ? 1 : 0);
  probe('play.lock.end', {
    via: surface(),
    reason,
    last: flag(told.last),
    javaNext: flag(told.javaNext),
    stale: flag(told.stale),
    sameTrack: flag(told.sameTrack),
    hasUrl: flag(told.hasUrl),
    itemN: Number(told.itemN) || 0,
    randomLive: flag(told.randomLive),
    queueLive: flag(told.queueLive),
    key: 'lock-end',
    ...(settled ? {} : { persist: true }),
    ...(reason === 'stale' || reason === 'dead' ? { see: WHY[reason] } : {}),
  });
  return settled;
}
