/*
 * Turns one click and the state around it into a flat record of strings and 0/1 numbers. It sets
 * the element the event was sent to beside the one that lies on top at the same point.
 */
import { neededElement } from '../../kernel/element';
import type { PlayerCore } from '../core/player-core';

/**
 * The first match wins, and closest() climbs through ancestors, so the whole bar comes last:
 * earlier it would claim taps on parts nested in it.
 */
const ZONES = [
  ['play', '#mini-play'],
  ['list', '#mini-playlist'],
  ['info', '#mini-track-info'],
  ['art', '#mini-album-art'],
  ['gap', '#mini-player'],
] as const;

const CLASS_LENGTH = 80;

/** Where a tap on the mini player landed, and what lay over it: for taps that seem to do nothing. */
export function describeTap({ target, clientX, clientY }: MouseEvent, core: PlayerCore) {
  const bar = neededElement('mini-player');
  // Null for a point outside the viewport, hence the empty strings below. Elements with
  // pointer-events none are passed over.
  const top = document.elementFromPoint(clientX, clientY);
  const look = getComputedStyle(bar);
  const topLook = top && getComputedStyle(top);
  const root = (name: string) => Number(document.documentElement.classList.contains(name));
  const body = (name: string) => Number(document.body.classList.contains(name));
  return {
    via: 'click',
    zone: ZONES.find(([, place]) => (target as Element).closest(place))?.[0] ?? 'out',
    topTag: top?.tagName ?? '',
    topId: top?.id ?? '',
    topCls: top?.getAttribute('class')?.slice(0, CLASS_LENGTH) ?? '',
    topIn: Number(bar.contains(top)),
    pe: look.pointerEvents,
    miniZ: look.zIndex,
    miniVis: look.visibility,
    topPe: topLook?.pointerEvents ?? '',
    topZ: topLook?.zIndex ?? '',
    settled: root('lmr-player-sheet-settled'),
    sheetOut: root('lmr-native-sheet-out'),
    nativeUi: root('lmr-native-player-ui'),
    overlayOn: Number(window.LumoraNativeApp?.isNativePlayerUiOpen() === true),
    profileOpen: body('lmr-profile-overlay-open'),
    bodyOpen: body('lmr-full-player-open'),
    miniHid: Number(bar.hidden),
    hasTrack: Number(core.getState().track !== null),
    hasOnExpand: 1,
    hasNp: Number(window.LumoraNativePlayer !== undefined),
  };
}
