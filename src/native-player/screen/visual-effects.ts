/** Tells the screen which mode to draw, and works the mode's effect and ambient sound. */

import { isOn } from '../../kernel/native-bridge';
import { isScreenOpen, isScreenReady } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import { specPaintHex } from './cover-colour';
import { armFogChecks, syncNativeCloudChrome } from './immersive-chrome';
import { FIRST_CUES, nativePlayerCuesPayload } from './lyrics-payload';
import { packNativeSpec } from './mode-table';
import {
  ask,
  currentFullModeId,
  nativeModeSpec,
  offers,
  tell,
  usesNativeImmersiveChrome,
} from './screen-reads';
import { env } from './screen-state';
import { currentPlayerTrack, scenicUrlForTrack } from './track-snapshot';

/** A moving background of the page, as far as its two keys go. */
interface BackgroundPlugin {
  /**
   * Of this one and the config below, toggleNativeFx calls the first that has an `onClick`, so the
   * manager wins when both have one.
   */
  specialEffectManager?: { onClick?(): void } | null;
  specialEffectConfig?: { onClick?(): void } | null;
  audioToggleManager?: { toggleAudio?(): void } | null;
}

/** The keys are told again after these waits: effects and sounds take a moment to come on. */
const FX_AGAIN_MS = [120, 280];

/**
 * Packs the mode's spec and sends it in a single message, both as an object and as JSON text.
 * `scenicUrl` is filled only when the background is an image and is otherwise an empty string.
 */
export async function applyNativeVisual(id: string): Promise<void> {
  const track = currentPlayerTrack();
  const spec = packNativeSpec(id);
  // Started here but awaited only further down: chrome, fog checks and status bar are worked
  // without waiting for the answer, while the three settle checks run after it.
  const sending = tell('setVisual', {
    id,
    immersive: spec.chrome === 'immersive',
    coverHex: specPaintHex(id, track),
    scenicUrl: spec.bg === 'image' ? scenicUrlForTrack(track) : '',
    spec,
    specJson: JSON.stringify(spec),
  });
  syncNativeCloudChrome();
  armFogChecks();
  window.LmrStatusBar?.sync();
  await sending;
  env.checks?.settleNativeSeekColorAccept();
  env.checks?.settleNativeChromeMinimalAccept();
  env.checks?.settleNativeBgApplyAccept();
}

/** A moving picture is sent once more when the screen stands, or it may never start. */
export function pinHeldGifVisual(): void {
  const track = currentPlayerTrack();
  // Any of these conditions ends the call before the flag is set, so a call that comes too early
  // doesn't use up the one repeat.
  if (env.nativeGifPinned || !isScreenReady() || !track || nativeModeSpec().bg !== 'gif') return;
  // Set before sending, so that a second call made in the meantime finds it and sends nothing.
  env.nativeGifPinned = true;
  const id = currentFullModeId();
  void applyNativeVisual(id);
  const { cues, timed } = nativePlayerCuesPayload(track, FIRST_CUES);
  probe('native-skin.bg', {
    reason: 'gif',
    bg: 'gif',
    nCue: cues.length,
    timed: flag(timed),
    id,
    key: 'gif-pin',
  });
}

/**
 * Tells the screen which of the two keys to show and which is lit, from the mode's extras and the
 * flags in `env`. It sends state and toggles nothing, so it may be repeated freely.
 */
export function pushNativeFxChrome(): void {
  if (!isScreenOpen()) return;
  // Outside immersive chrome the extras count as empty and both keys default to false. A key is
  // lit only if the mode has it, so a flag left on by another mode lights nothing here.
  const { hasEffect = false, hasAudio = false } = usesNativeImmersiveChrome() ? nativeModeSpec().extras : {};
  const keys = {
    hasEffect,
    hasAudio,
    effectOn: hasEffect && env.nativeEffectOn,
    audioOn: hasAudio && env.nativeAmbientOn,
  };
  void tell('setFxChrome', keys).then(taken => taken && env.checks?.settleNativeFxPinAccept());
}

/**
 * Tells the keys at once, again after 120 ms and again 280 ms later, so at about 0, 120 and 400
 * ms. Each round takes the first wait off the list and passes on the rest. The last round gets an
 * empty array, not undefined, so the default doesn't apply again and the series ends.
 */
function scheduleNativeFxChrome([wait, ...later] = FX_AGAIN_MS): void {
  pushNativeFxChrome();
  // A new toggle cancels the repeat still waiting, so that two series never run side by side.
  clearTimeout(env.nativeFxPushTimer);
  env.nativeFxPushTimer = wait ? window.setTimeout(() => scheduleNativeFxChrome(later), wait) : 0;
}

const reportNoAsset = (asset: string) =>
  probe('native-skin.ambient', { reason: 'no-asset', asset, key: 'no-asset' });
const reportToggle = (reason: string, kind: string) => probe('native-fx.toggle', { reason, kind, key: kind });

/** The screen may have kept sound and effect on while a sheet lay over it. */
export async function readNativeFx(): Promise<void> {
  const { hasAudio, hasEffect, audioAsset } = nativeModeSpec().extras;
  if (!hasAudio && !hasEffect) return;
  // Each question has its own catch, so a failure of one becomes null and doesn't cost the other
  // its answer. What the mode lacks isn't asked for.
  const [ambient, effect] = await Promise.all([
    hasAudio ? ask('getAmbient').catch(() => null) : null,
    hasEffect ? ask('getEffect').catch(() => null) : null,
  ]);
  if (ambient?.error === 'no-asset') reportNoAsset(audioAsset);
  env.nativeAmbientOn = isOn(ambient?.on);
  env.nativeEffectOn = isOn(effect?.on);
  pushNativeFxChrome();
}

async function toggleEffect(id: string): Promise<void> {
  if (!offers('toggleEffect')) return reportToggle('old-shell', 'effect');
  const answer = await ask('toggleEffect').catch(() => null);
  // Without an answer the flag keeps its value and no keys are sent.
  if (!answer) return reportToggle('toggle-fail', 'effect');
  const on = (env.nativeEffectOn = isOn(answer.on));
  probe('native-skin.effect', { reason: on ? 'on' : 'off', id, on: flag(on), key: 'toggle' });
  scheduleNativeFxChrome();
}

async function toggleAmbient(asset: string): Promise<void> {
  const answer = await ask('toggleAmbient').catch(() => null);
  // Here a failed question is itself taken as the sign of an old shell, where toggleEffect looks
  // at `offers` first.
  if (!answer) return probe('native-skin.ambient', { reason: 'old-shell', asset, key: 'old-shell' });
  const on = (env.nativeAmbientOn = isOn(answer.on));
  const [reason, icon] = on ? ['playing', 'volume'] : ['stopped', 'volume-off'];
  if (answer.error === 'no-asset') reportNoAsset(asset);
  else probe('native-skin.ambient', { reason, asset, on: flag(on), icon, key: 'toggle' });
  scheduleNativeFxChrome();
}

function nativeActiveBgPlugin(): BackgroundPlugin | null | undefined {
  return window.LmrZanferPluginRunner!.getActive() as BackgroundPlugin | null | undefined;
}

/** What the screen doesn't draw itself is left to the page's own background. */
export function toggleNativeFx(kind: 'effect' | 'audio'): void {
  const { hasEffect, hasAudio, effectId, audioAsset } = nativeModeSpec().extras;
  if (kind === 'effect' && hasEffect) return void toggleEffect(effectId);
  if (kind === 'audio' && hasAudio) return void toggleAmbient(audioAsset);
  const plugin = nativeActiveBgPlugin();
  const effect = [plugin?.specialEffectManager, plugin?.specialEffectConfig].find(one => one?.onClick);
  const sound = plugin?.audioToggleManager;
  if (kind === 'effect' && effect) effect.onClick!();
  else if (kind === 'audio' && sound?.toggleAudio) sound.toggleAudio();
  else return reportToggle('no-handler', kind);
  scheduleNativeFxChrome();
}

export async function stopNativeAmbient(): Promise<void> {
  // Both flags fall before the message goes out, so a repeat still waiting from
  // scheduleNativeFxChrome tells the keys as off, too.
  env.nativeAmbientOn = false;
  env.nativeEffectOn = false;
  await tell('stopAmbient');
  // The sleep timer stops them under an open screen.
  pushNativeFxChrome();
}
