/** After a tap has changed the work under the screen: do engine, page and screen agree? */
import { flag, probe } from '../../kernel/probe';
import { withinOrNull } from '../../kernel/request/within';
import { idOf } from '../../kernel/work';
import type { PlayerCore } from '../../player-shell/core/player-core';
import { bodyHas, PATIENCE_MS, readReport, rootHas } from '../screen/screen-reads';
import { type CueLayerPack, cuePack } from './cue-layers';
import { type RepushResult, runPaintEmpty, screenId } from './paint-repush';
import { blankOtherCue } from './wanted-work';

/**
 * The counts are never reset, so a work gets two repushes for as long as the page lives.
 */
const MOST_REPUSHES = 2;
const REPAIRABLE = ['paint-empty', 'still-prev', 'engine-other'];
/**
 * Reported when no repush ran. The -1 tells a value that was not read from a real zero.
 */
const UNREAD = {
  didRepush: 0,
  didAwait: 0,
  packLanded: 0,
  afterNatCue0: '',
  shownCueTid: '',
  afterNatEmpty: -1,
  pushCueN: -1,
  afterBoxN: -1,
  packCueN: -1,
  cuesJsonLen: -1,
  javaCueN: -1,
};

/** By work. */
const repushes = new Map<string, number>();

/**
 * An empty side means unknown and never counts as a difference.
 */
const differ = (one = '', other = '') => one !== '' && other !== '' && one !== other;

/**
 * The first match wins. After a change from 7 to 8, an engine still at 7 is 'still-prev', though
 * it differs from 8 too; an engine at 9 is 'engine-other'.
 */
export function cutReason(engine: string, prev: string, next: string, layers: CueLayerPack): string {
  if (engine && engine === prev) return 'still-prev';
  if (differ(engine, next)) return 'engine-other';
  if (differ(layers.jsCue0, layers.natCue0)) return 'cue-stale';
  // A blank screen is only a fault if page or screen has a first line; a work without words may
  // stay blank.
  return layers.paintEmpty && !(layers.jsEmpty && layers.natEmpty) ? 'paint-empty' : 'cut-ok';
}

async function repairPaint(core: PlayerCore, layers: CueLayerPack, reason: string): Promise<RepushResult> {
  const id = idOf(core.track);
  const count = repushes.get(id) ?? 0;
  if (!id || layers.jsEmpty || !REPAIRABLE.includes(reason) || count >= MOST_REPUSHES) return {};
  // Counted before the push, so an attempt that fails uses up a chance too.
  repushes.set(id, count + 1);
  return runPaintEmpty(core, core.track);
}

/**
 * Judges again by what the repush read back. Without a repush these fields are missing and the
 * first reason stands.
 */
function finalReason(reason: string, { jsCue0 }: CueLayerPack, after: RepushResult): string {
  // The active row may be any by now, so the first ones are compared.
  if (differ(jsCue0, after.natFirstText?.slice(0, 12))) return 'cue-stale';
  if (after.afterNatEmpty === 1 && ['paint-empty', 'cut-ok'].includes(reason)) return 'repush-nat-miss';
  return after.afterNatEmpty === 0 && reason === 'paint-empty' ? 'cut-ok' : reason;
}

export async function settleCut(core: PlayerCore, prev: string, next: string): Promise<void> {
  if (!prev || !next || prev === next) return;
  // Read before the wait below, so it tells whether the screen lay over the page at the time of
  // the call.
  const isCovered = rootHas('lmr-native-player-ui');
  const randomLive = flag(bodyHas('lmr-mode-random'));
  const want = idOf(core.track);
  // Spreading a null answer gives an empty report, so a late plugin leads to empty and default
  // values.
  const state = readReport({ ...(await withinOrNull(PATIENCE_MS, core._nativePlug()?.getState?.())) });
  const engine = state.text('trackId');
  probe('native-play.cut', { reason: 'cut-ok', persist: 0, engine, key: 'iron' });
  if (!isCovered) return;

  const layers = cuePack(state, core.track);
  const playing = flag(state.on('playing'));
  let reason = cutReason(engine, prev, next, layers);
  // Engine and tap may agree on 8 while the page holds 9. That replaces 'cue-stale' and 'cut-ok',
  // but not a reason that a repush can mend.
  if (playing && differ(want, engine) && !REPAIRABLE.includes(reason)) reason = 'page-stale';
  const engTitle = core.track?.title ?? '';
  await blankOtherCue(core, engine, next, runPaintEmpty);
  const after = await repairPaint(core, layers, reason);

  // Asked only after blanking and repair are through, and a wrong work on the screen outweighs
  // every other reason.
  const isMissed = differ(screenId(core), next);
  reason = isMissed ? 'screen-miss' : finalReason(reason, layers, after);
  const plugTid = engine || core._nativeTrackId;
  const waveTid = want || core._loadWantId;
  // The order of the spreads matters: results of the repush replace the defaults, and packLanded
  // comes after both, so that a pack counts as landed only if the screen isn't known to show
  // another work.
  probe('native-play.cut', {
    reason,
    prev,
    next,
    engine,
    playing,
    want,
    nCue: layers.boxN,
    overlayUi: 1,
    randomLive,
    ...layers,
    openTid: want,
    engTitle,
    uiTitle: layers.natCue0,
    engT: state.n('currentTime', -1),
    key: `${next}:eng`,
    ...UNREAD,
    ...after,
    packLanded: flag(after.packLanded && !isMissed),
    screenId: screenId(core),
    engId: engine,
    persist: reason !== 'cut-ok',
    plugTid,
    jsTid: idOf(core.track),
    waveTid,
    sceneKey: `${plugTid}|${waveTid}`,
  });
}
