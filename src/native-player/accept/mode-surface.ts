/** Whether the screen really shows the mode. One that has vanished or lies under the page is brought back. */
import { isScreenOpen, isScreenReady } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import {
  afterFrame,
  currentFullModeId,
  isOverlayGone,
  layerFacts,
  layoutWithFog,
  nativeModeSpec,
  type Report,
} from '../screen/screen-reads';
import { env, openingSignal } from '../screen/screen-state';
import { applyNativeVisual } from '../screen/visual-effects';
import { isSheetRaised, pinNativeOverlayAboveWeb } from '../screen/web-host';

/**
 * Compares the wanted mode with what the screen reports a frame later, records the outcome and,
 * after a repair, looks once more. The exported function sorts out web modes and a closed screen,
 * then leaves the rest to judge. Callers get true or false, while the details go out as probes
 * built from one set of facts.
 */
const SURFACE = 'mode-sheet.surface';

/** The page has no reason to lie on top. */
const isUncovered = () => !env.nativeSuspendKeys.size && !isSheetRaised();

/**
 * lyric comes after the spreads on purpose of order: the screen's own value wins, and the mode's
 * spec fills in when there is none.
 */
function describe(want: string, report: Report | null) {
  const { bg, lyric, vinyl, extras } = nativeModeSpec(want);
  return {
    want,
    live: currentFullModeId(),
    javaMode: report?.text('modeId') ?? '',
    bg,
    vinyl: flag(vinyl),
    ...report?.numbers('paperInk vinyl xuanFace fogShown coverVis glOn'),
    ...report?.texts('lyricInk modeStroke bgAsset'),
    ...layerFacts(report),
    lyric: report?.text('lyric') || lyric,
    hasAudio: flag(extras.hasAudio),
    overlayLive: flag(isScreenReady()),
    holdGif: flag(env.nativeGifPinned),
  };
}

async function judge(want: string): Promise<boolean> {
  const read = () => layoutWithFog(['fog', 'gl'].includes(nativeModeSpec(want).bg));
  const signal = openingSignal();
  const wasUncovered = isUncovered();
  // The page must have had no reason to lie on top both before the waiting and now, or a sheet
  // that came or went in between would pass for a fault.
  const isBuried = (report: Report) => report.on('webAbove') && wasUncovered && isUncovered();
  await afterFrame(env);
  const report = await read();
  // The signal was taken before the first wait. If it has been aborted by now, the report is
  // dropped without a record or a repair.
  if (signal.aborted) return false;
  const facts = describe(want, report);
  const record = (reason: string, key = want, name = SURFACE) => probe(name, { ...facts, reason, key });

  if (!report) record('no-chrome');
  else if (isOverlayGone(report) || isBuried(report)) {
    const isGone = isOverlayGone(report);
    record(isGone ? 'overlay-gone' : 'web-above');
    // The overlay goes back on top first, the mode's visuals are applied anew only if it was gone,
    // and a frame passes before the second reading, which alone decides the answer.
    await pinNativeOverlayAboveWeb();
    if (isGone) await applyNativeVisual(want);
    await afterFrame(env);
    const again = await read();
    return !again || !(isOverlayGone(again) || isBuried(again));
  } else if (facts.javaMode && facts.javaMode !== want) record('java-miss', `${want}:java-miss`);
  else if (want === 'cloud' && !report.on('fogShown') && !report.on('glOn'))
    record('surface-empty', want, 'native-gl.bg');
  else {
    // This row and the cover one don't end the judging: a 'minimal' mode that shows either is
    // still recorded as painted afterwards.
    if (want === 'minimal' && facts.lyric === 'classic')
      record('cream-lyric-classic', want, 'mode-sheet.pick');
    if (want === 'minimal' && report.on('coverVis')) record('cover-on-cream', want, 'mode-sheet.pick');
    record('painted', `${want}:painted`);
    if (want === 'random') env.checks?.settleRandomPageAccept(report);
  }
  return true;
}

/** False when the screen is not in front and stays so. One that can't tell is trusted. */
export async function settleModeSurfaceAccept(id: string): Promise<boolean> {
  const live = currentFullModeId();
  const want = id || live;
  if (live && want !== live) probe('mode-sheet.pick', { reason: 'surface-mismatch', want, live, key: want });
  if (!nativeModeSpec(want).nativeUi)
    probe(SURFACE, { reason: 'web', want, live, key: `${want || 'web'}:web` });
  else if (!isScreenOpen()) probe('native-ui.handoff', { reason: 'surface-web', id: want, key: 'surface' });
  else {
    return judge(want).catch(() => {
      probe(SURFACE, { reason: 'chrome-throw', want, key: `${want}:throw` });
      return true;
    });
  }
  return false;
}
