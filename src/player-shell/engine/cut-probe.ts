/*
 * Gathers one telemetry record for each switch between works. It joins what the caller measured,
 * what the engine answered, and what the core and the page show at that moment. The core and the
 * page are only read, so the record has to be made before later steps change them.
 */
import type { EngineState } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import { isUnsignedYpUrl } from '../core/address/play-address';
import { lastBinding } from '../core/address/play-url-binding';
import type { PlayerCore } from '../core/player-core';
import { isUnderNativeScreen } from './engine-poll';

declare module '../core/player-core' {
  interface PlayerCore {
    /** 1 once random listening has filled the queue anew. */
    _refillDid?: 0 | 1;
  }
}

export function surface(): 'overlay' | 'js' {
  return isUnderNativeScreen() ? 'overlay' : 'js';
}

/** How the mini bar looks at this moment. */
function miniBar(): ProbeExtra {
  const { body } = document;
  const held = window.__lmrHoldMiniBar || window.__lmrForceMiniBar;
  // Either class on the body covers the mini bar, which counts like a hold.
  const covered = ['lmr-full-player-open', 'lmr-mode-random'].some(name => body.classList.contains(name));
  return {
    miniH: document.getElementById('mini-player')?.hidden ? 1 : 0,
    hold: held || covered ? 1 : 0,
    playAlt: document.getElementById('mini-play-icon')?.getAttribute('alt') ?? '',
    titleNow: (document.getElementById('mini-title')?.textContent ?? '').slice(0, 24),
  };
}

/** Records how the switch from one work to the next went. */
export function recordCut(core: PlayerCore, cut: ProbeExtra, state: EngineState | null = null): void {
  const seekHit = cut['seekHit'] ? 1 : 0;
  // -1 stands for an engine that gave no answer, which keeps it apart from an empty playlist. Both
  // `aheadHit` and `engHas` are then 0.
  const itemN = Number(state?.itemN ?? -1);
  // The order of the fields matters: `cut` may replace `ready` and `gapMs`, while the fields after
  // it replace whatever `cut` has under the same name. In a queue of 5 at index 1, `leftN` is 3;
  // without a queue or a place in it, -1.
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
    randomLive: document.body.classList.contains('lmr-mode-random') ? 1 : 0,
    qN: core.queue.length,
    leftN: core.queue.length && core.index >= 0 ? Math.max(0, core.queue.length - core.index - 1) : -1,
    prefetchTried: core._prefetchTried ? 1 : 0,
    ...miniBar(),
    ...lastBinding(),
    key: cut['key'] ?? `cut-${cut['wantId']}`,
  });
}
