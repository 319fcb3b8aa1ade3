import type { EngineState } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import type { PlayerCore } from '../../player-shell/core/player-core';
import { cuePack } from '../lyrics/cue-layers';
import { readReport, rootHas } from '../screen/screen-reads';

/** The two works of the last poll. */
let lastPair = '';

/**
 * The engine holds another work than the screen shows. During a cut that is so for a moment,
 * so the work is loaded again only when the next poll sees the same, and only once.
 */
export function mismatch(core: PlayerCore, state: EngineState, engineTid: string, wantTid: string): void {
  const report = readReport({ ...state });
  const isStandby = window.__lmrStandbyHandoff || window.LmrAudioStandby?.holding();
  if (!rootHas('lmr-native-player-ui') || !report.on('showing') || !report.has('currentTime') || isStandby)
    return;
  const pair = `${engineTid}>${wantTid}`;
  const stays = pair === lastPair;
  lastPair = pair;
  if (core.oncePerFault('_idMisNoted')) {
    const facts = { engineTid, wantTid, engT: report.n('currentTime'), overlayUi: 1, showing: 1 };
    const layers = cuePack(report, core.track);
    probe('native-play.buffer', { reason: 'id-mismatch', ...facts, key: `mis-${engineTid}`, ...layers });
  } else if (stays && core.oncePerFault('_idMisResync')) {
    core.load(core.track).catch(() => {});
  }
}
