/** After a tap on the mini player the full one rises from near it, together with its controls. */

import { probe } from '../../kernel/probe';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import type { PlayerModeController } from '../mode/mode-controller';

export interface HeroContext {
  panel: HTMLElement;
  EXPAND_MS: number;
  /** The tap that this opening follows. */
  miniExpandPending: ProbeExtra | null | undefined;
  modeRegistry: Pick<PlayerModeController, 'getModeId' | 'surfaceOwner'> | undefined;
}

interface HeroExpand {
  /** `done` runs when the page stands; at once when this opening isn't the hero's. */
  runOpen(context: HeroContext, done: () => void): void;
  /** The page has closed. */
  runClose(context: Pick<HeroContext, 'panel'>): void;
}

declare global {
  interface Window {
    LmrPlayerHeroExpand?: HeroExpand;
  }
}

const ACTIVE = 'lmr-hero-expand-active';
const START = 'is-hero-opening';

function takesOver({ miniExpandPending, modeRegistry }: HeroContext): boolean {
  const isNative =
    window.LumoraNativeApp?.isNativePlayerUiOpen() || modeRegistry?.surfaceOwner().startsWith('native-');
  return (
    !matchMedia('(prefers-reduced-motion: reduce)').matches &&
    !isNative &&
    modeRegistry?.getModeId() !== 'random' &&
    miniExpandPending?.reason === 'click'
  );
}

function runOpen(context: HeroContext, done: () => void): void {
  const { panel, miniExpandPending: tap } = context;
  const heroTake = takesOver(context);
  const facts = {
    reason: 'heroprobe',
    pending: Number(Boolean(tap)),
    pendingReason: tap?.reason ?? '',
    panel: 1,
    panelHidden: Number(panel.hidden),
    heroTake: Number(heroTake),
  };
  // The log is written while nothing moves.
  setTimeout(() => probe('hero.expand.probe', facts), 2 * context.EXPAND_MS);
  if (!heroTake) return done();

  panel.classList.add(START);
  panel.hidden = false;
  document.documentElement.classList.add(ACTIVE);
  // The movement needs a laid out start.
  void panel.offsetWidth;
  requestAnimationFrame(() => panel.classList.replace(START, 'is-expanded'));
  setTimeout(done, context.EXPAND_MS);
}

export function installHeroExpand(): void {
  window.LmrPlayerHeroExpand = {
    runOpen,
    runClose({ panel }) {
      panel.classList.remove(START);
      document.documentElement.classList.remove(ACTIVE);
    },
  };
}
