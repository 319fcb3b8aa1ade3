/** What follows an opening or a change of mode: the mode's background, its keys, and the screen on top. */
import { flag, probe } from '../../kernel/probe';
import { withinOrNull } from '../../kernel/request/within';
import type { WorkTrack } from '../../kernel/work';
import { settleModeSurfaceAccept } from '../accept/mode-surface';
import { nativeColorPaintHex, resolveFogHex } from './cover-colour';
import { setNativeGlBg } from './gl-background';
import { syncNativeCloudChrome } from './immersive-chrome';
import { nativeModeSpec, PATIENCE_MS, usesNativeImmersiveChrome } from './screen-reads';
import { env, openingSignal } from './screen-state';
import { scenicUrlForTrack } from './track-snapshot';
import { applyNativeVisual, pinHeldGifVisual, pushNativeFxChrome, readNativeFx } from './visual-effects';
import {
  concealWebPlayerPage,
  pinNativeOverlayAboveWeb,
  prepareNativeBgHost,
  teardownNativeBgHost,
} from './web-host';

declare global {
  interface Window {
    /** Where the time went after the screen had opened, in ms. */
    __lmrOpenAfter?: Record<string, number>;
  }
}

/**
 * Waits a limited time for the colour. With none by then it passes an empty one, so the fog is not
 * held up by a slow cover.
 */
async function raiseFog(track: WorkTrack): Promise<void> {
  const signal = openingSignal();
  // The fog takes on a colour that comes later.
  const hex = (await withinOrNull(PATIENCE_MS, resolveFogHex(track))) ?? '';
  // The order matters: an opening given up during the wait must not switch the fog on. Past that
  // check, a false answer means the fog isn't drawn, and this is recorded.
  if (signal.aborted || (await setNativeGlBg(true, 'cloud', hex))) return;
  probe('native-gl.bg', { reason: 'inactive', kind: 'cloud', key: 'surface' });
}

async function switchBackground(id: string, track: WorkTrack): Promise<void> {
  const { bg, extras } = nativeModeSpec(id);
  if (bg === 'fog') return raiseFog(track);
  // The fog layer goes off before the other kinds, `none` included, or the last mode's fog would
  // stay behind the new one.
  await setNativeGlBg(false, 'off');
  if (bg === 'none') return;
  const record = (facts: object) =>
    probe('native-skin.bg', {
      reason: bg === 'gif' ? 'held' : bg,
      bg,
      id,
      ...facts,
      cream: 0,
      key: `${id}:${bg}`,
    });
  if (bg === 'color') record({ waitHex: 0, painted: nativeColorPaintHex() });
  else if (bg === 'image') record({ scenicUrl: scenicUrlForTrack(track).slice(0, 80) });
  else {
    const scene = { fire: flag(bg === 'gl'), stars: flag(bg === 'stars'), pcm: flag(bg === 'pcm') };
    record({
      asset: extras.bgAsset,
      hasAudio: flag(extras.hasAudio),
      hasEffect: flag(extras.hasEffect),
      ...scene,
    });
  }
  env.checks?.settleBackground(id);
}

/** False when the screen can't be brought to the front. */
export async function continueOpen(id: string, track: WorkTrack): Promise<boolean> {
  // Taken once, before the first wait, and asked again after the slow steps, so that an opening
  // given up midway stops touching the screen.
  const signal = openingSignal();
  const isImmersive = usesNativeImmersiveChrome(id);
  concealWebPlayerPage();
  env.nativeGifPinned = false;
  // Only the immersive modes turn.
  env.nativeFakeLandscape &&= isImmersive;
  await applyNativeVisual(id);
  if (signal.aborted) return false;
  if (isImmersive) prepareNativeBgHost();
  else teardownNativeBgHost({ keepPlugins: true });
  // Cleared after the visual is applied and before the new background goes up, so the flags don't
  // carry over from the mode before.
  env.nativeAmbientOn = false;
  env.nativeEffectOn = false;

  const began = Date.now();
  await switchBackground(id, track);
  if (signal.aborted) return false;
  const drawn = Date.now();
  pinHeldGifVisual();
  syncNativeCloudChrome();
  if (isImmersive) env.checks?.settleNativeCloudChromeAccept();
  pushNativeFxChrome();
  void readNativeFx();
  await pinNativeOverlayAboveWeb();
  const pinned = Date.now();
  // An opening given up during the pinning skips the last check and counts as not in front.
  const isInFront = !signal.aborted && (await settleModeSurfaceAccept(id));
  // Each figure is one stretch, not a running total. Began at 1000, drawn at 1180, pinned at 1230
  // and settled at 1300 gives 180, 50 and 70. An opening given up before the pinning leaves the
  // earlier figures as they were.
  window.__lmrOpenAfter = { bgMs: drawn - began, pinMs: pinned - drawn, settleMs: Date.now() - pinned };
  return isInFront;
}
