/** The layer in which the phone draws the fog, and which of it and the page lies on top. */
import { isOn, nativePlugin } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { within, withinOrNull } from '../../kernel/request/within';
import { ownColour } from './cover-colour';
import { armFogChecks } from './immersive-chrome';
import { PATIENCE_MS } from './screen-reads';

const LAYERS = [
  '#panel-player',
  '#panel-player :is(.full-player, .full-player-bg, .full-lyrics-stage, .full-lyrics-scroll)',
  '#full-immersive-host, #full-cover-bg-fallback, #full-color-bg',
].join();

/** The layers that were made see-through, with the paint of their own that they had. */
const punched = new Map<HTMLElement, string>();

/**
 * Null on the web and where the plugin is missing, so callers have one test for both.
 */
const layer = () => (window.LmrNativeConfig!.isNative() ? nativePlugin('LumoraGlBg', 'setActive') : null);

export const canUseNativeGlBg = (): boolean => layer() !== null;

export function punchNativeGlPaint(): void {
  for (const element of document.querySelectorAll<HTMLElement>(LAYERS)) {
    // Only the first paint is kept. On a second call the element is already transparent, and
    // saving that would lose its real colour for good.
    if (!punched.has(element)) punched.set(element, element.style.backgroundColor);
    element.style.background = 'transparent none';
  }
}

function restoreNativeGlPaint(): void {
  // The shorthand must be cleared first: it resets the colour too, so the other order would wipe
  // what was just put back.
  for (const [{ style }, colour] of punched)
    Object.assign(style, { background: '', backgroundColor: colour });
  punched.clear();
}

/** True when the fog is drawn. */
export async function setNativeGlBg(on: boolean, kind = 'cloud', coverHex = ''): Promise<boolean> {
  if (!window.LmrNativeConfig!.isNative()) return false;
  // Switching off ends here as well: the class goes and the answer is false, but a probe is sent
  // only when the fog was wanted.
  const fail = (reason: string) => {
    if (on) probe('native-gl.bg', { reason, kind, key: reason });
    document.documentElement.classList.remove('lmr-native-gl-bg');
    return false;
  };
  const plugin = layer();
  if (!plugin) return fail('no-plugin');
  // The page gets its own paint back before the phone is asked, so a refusal or an error doesn't
  // leave it see-through.
  restoreNativeGlPaint();
  try {
    const asking = plugin.setActive(
      on ? { on, kind: 'cloud', base: ownColour(coverHex) } : { on, kind: 'off' },
    );
    const answer = await within(PATIENCE_MS, asking);
    // Being called isn't enough: the fog counts as drawn only if the answer itself says it is on.
    if (!on || !isOn(answer?.on)) return fail('inactive');
  } catch {
    return fail('call-failed');
  }
  armFogChecks();
  return true;
}

export async function moveWeb(call: 'revealWeb' | 'concealWeb'): Promise<void> {
  await withinOrNull(PATIENCE_MS, nativePlugin('LumoraGlBg')?.[call]?.({}));
}
