/** The words of the immersive looks: one line at a time, in characters that divine mode sets moving. */
import { isDivine } from '../../divine-mode/page-marks';
import { putStyle } from '../../divine-mode/style-element';
import { ensureLyricHost } from '../lyrics-panel/lyric-text-host';
import { ensureReady } from './divine-stack-loader';

const STYLE_ID = 'lmr-divine-lyric-styles';
const SCOPE = ':is(.panel-player.is-bg-divine, .panel-player.is-bg-immersive, body.lmr-immersive-active)';
/** A text that no voice leads through stays whole, to be scrolled. */
const RULES = `${SCOPE} #full-lyrics-body.is-following .lyric-line:not(.active, .is-active, .active-translation) { display: none !important }`;

const manager = () => window.DivineModeManagerEarly;

export const lyricStyles = {
  inject: (doc: Document) => void (doc.getElementById(STYLE_ID) ?? putStyle(STYLE_ID, RULES)),
  remove: (doc: Document) => doc.getElementById(STYLE_ID)?.remove(),
};

/** The look may have been left by the time the script is there: the manager asks again. */
export function wrapActiveLine(container: Element | null): void {
  if (!container || !isDivine()) return;
  if (manager()?.divineModeStyle) manager()!.wrapCharactersForWave();
  else void ensureReady().then(() => manager()?.wrapCharactersForWave());
}

function unwrapLine(line: Element | null): void {
  manager()?.cleanupDivineChars(line);
  ensureLyricHost(line);
}

export function unwrapContainer(container: Element | null): void {
  container?.querySelectorAll('.lyric-line[data-divine-wrapped]').forEach(unwrapLine);
}

export function installImmersiveLyrics(): void {
  const shared = { unwrapContainer, ensureFullLyricHost: ensureLyricHost };
  const LmrDivineCharUnwrap = { ...shared, unwrapLine };
  const LmrDivineCharWrap = {
    ...shared,
    wrapActiveLine,
    wrapSingleLine: (line: Element) => void (isDivine() && manager()?.wrapSingleLine(line)),
  };
  Object.assign(window, { LmrDivineLyricStyles: lyricStyles, LmrDivineCharUnwrap, LmrDivineCharWrap });
  window.LmrPlayerWebDoor!.register('web.charUnwrap', LmrDivineCharUnwrap);
  window.LmrPlayerWebDoor!.register('web.charWrap', LmrDivineCharWrap);
}
