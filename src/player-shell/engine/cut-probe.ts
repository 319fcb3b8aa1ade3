import type { EngineState } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import type { ProbeExtra } from '../../kernel/probe-channel';
import { isUnsignedYpUrl } from '../core/play-address';
import type { PlayerCore } from '../core/player-core';
import { isUnderNativeScreen } from './engine-poll';

/** Adds fields to the record of a track switch. */
export type CutFields = (core: PlayerCore, state: EngineState | null) => ProbeExtra;

/** Records how switches from one work to the next went. */
export interface CutProbe {
  /** What another room wants to know of every switch. */
  addFields(give: CutFields): void;
}

declare global {
  interface Window {
    LmrAheadProbeExtra?: CutProbe;
  }
}

declare module '../core/player-core' {
  interface PlayerCore {
    /** 1 once random listening has filled the queue anew. */
    _refillDid?: 0 | 1;
  }
}

const givers: CutFields[] = [];

export function surface(): 'overlay' | 'js' {
  return isUnderNativeScreen() ? 'overlay' : 'js';
}

/** How the mini bar looks at this moment. */
function miniBar(): ProbeExtra {
  const { body } = document;
  const held = window.__lmrHoldMiniBar || window.__lmrForceMiniBar;
  const covered = ['lmr-full-player-open', 'lmr-mode-random'].some(name => body.classList.contains(name));
  return {
    miniH: document.getElementById('mini-player')?.hidden ? 1 : 0,
    hold: held || covered ? 1 : 0,
    playAlt: document.getElementById('mini-play-icon')?.getAttribute('alt') ?? '',
    titleNow: (document.getElementById('mini-title')?.textContent ?? '').slice(0, 24),
  };
}

export function recordCut(core: PlayerCore, cut: ProbeExtra, state: EngineState | null = null): void {
  const seekHit = cut['seekHit'] ? 1 : 0;
  const itemN = Number(state?.itemN ?? -1);
  const given = givers.map(give => give(core, state));
  probe('native-play.cut', {
    ready: state?.ready ? 1 : 0,
    gapMs: 0,
    ...cut,
    seekHit,
    itemN,
    aheadHit: seekHit && itemN > 0 ? 1 : 0,
    engHas: itemN > 1 ? 1 : 0,
    cutP: core._cutPending,
    refillDid: core._refillDid ? 1 : 0,
    ypDirect: isUnsignedYpUrl(core._nativeUrl) ? 1 : 0,
    ...miniBar(),
    ...window.LmrPlayBindTrack?.stamp(),
    ...Object.assign({}, ...given),
    key: cut['key'] ?? `cut-${cut['wantId']}`,
  });
}

export function installCutProbe(): void {
  givers.length = 0;
  window.LmrAheadProbeExtra = { addFields: give => void givers.push(give) };
}
