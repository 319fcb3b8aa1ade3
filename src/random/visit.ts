/** One stay on the random page. */
import { probe } from '../kernel/probe';
import type { ProbeExtra } from '../kernel/telemetry/probe-channel';

declare global {
  interface Window {
    /** What random listening wants of the mini player, whatever lies over it. */
    __lmrHoldMiniBar?: 0 | 1;
    __lmrForceMiniBar?: 0 | 1;
  }
}

export const MODE_CLASS = 'lmr-mode-random';

export const visit = {
  /** The page has opened, and wasn't left since. */
  live: false,
  /** The look that the player had before. */
  restoreId: 'color',
  hasLeft: false,
  /** Where it was asked for. */
  tab: '',
};

const tabInView = () => window.LmrFetchLane!.focus();
/** The user has gone on to another tab before the page was there. */
export const isElsewhere = () => visit.tab !== tabInView();

export const isRandomLive = () => document.body.classList.contains(MODE_CLASS);

export function markRestore(modeId = 'color'): void {
  if (modeId && modeId !== 'random') visit.restoreId = modeId;
  visit.hasLeft = false;
  visit.tab = tabInView();
}

export function accept(name: string, fields: ProbeExtra): void {
  probe(name, { key: 'random', ...fields });
}

/** On the phone's own player page too. */
export const tell = (text: string) => window.LumoraNativeApp!.overlayToast(text);
