/** Whether the status icons are to be light or dark, from what lies under them. */

import { isLightColour, parseColour, topColour } from '../../kernel/colour';
import { openScreenThat } from '../../kernel/history/covering-screens';
import { wholeNumber } from '../../kernel/text/whole-number';

export interface IconDecision {
  light: boolean;
  /** The rule that decided. */
  why: string;
}

/** How the player draws itself on the page; empty when none of its modes is on. */
type ChromeMode = 'immersive' | 'image' | 'minimal' | 'color' | '';

/** What the player's mode registry tells of a mode. */
interface ModeRegistry {
  nativePaperInk?(id: string): boolean;
  nativeChromeKind?(id: string): string;
}

/** Sheets of the player that cover the whole screen, the upper one first. */
const PLAYER_LAYERS = ['full-player-mode-preview', 'full-player-mode-sheet'];
const LAYER_MARK = 'lmr-bar-layer';
/** Their background may be light or dark. */
const COLOURED_MODES: ChromeMode[] = ['color', 'image', 'minimal'];
const MODE_MARK = 'lmr-mode-';
/** Their words are dark. */
const PAPER_CHROMES = ['shell', 'cream'];

const bodyHas = (name: string) => document.body.classList.contains(name);
const player = () => document.getElementById('panel-player');
const backgroundOf = (node: Element) => parseColour(getComputedStyle(node).backgroundColor);

export function isVisible(node: Element | null): node is HTMLElement {
  return node !== null && node.getClientRects().length > 0 && getComputedStyle(node).visibility !== 'hidden';
}

/** The full-screen layer in front, if there is one. */
export function topLayer(): HTMLElement | null {
  const isOpen = (node: Element | null): node is HTMLElement =>
    isVisible(node) && node.getAttribute('aria-hidden') !== 'true';
  const sheet = PLAYER_LAYERS.map(id => document.getElementById(id)).find(isOpen);
  if (sheet) return sheet;
  const height = (node: Element) => wholeNumber(getComputedStyle(node).zIndex);
  const panel = bodyHas('lmr-full-player-open') ? player() : null;
  const isUnderPlayer = (node: Element) => panel && !panel.contains(node) && height(node) < height(panel);
  return [...document.getElementsByClassName(LAYER_MARK)]
    .filter(isOpen)
    .filter(node => !isUnderPlayer(node))
    .reduce<HTMLElement | null>((top, node) => (top && height(top) > height(node) ? top : node), null);
}

export function isLightLayer(layer: Element): boolean {
  const background = backgroundOf(layer);
  return !background || isLightColour(background);
}

function layerWantsLight(layer: HTMLElement): boolean {
  const { lmrBar } = layer.dataset;
  return lmrBar === 'light' || (lmrBar !== 'dark' && !isLightLayer(layer));
}

export function chromeMode(): ChromeMode {
  const isOn = (bodyClass: string, panelClass: string) =>
    bodyHas(bodyClass) || player()?.classList.contains(panelClass);
  if (isOn('lmr-immersive-active', 'is-bg-divine')) return 'immersive';
  if (isOn('lmr-mode-image', 'is-bg-image')) return 'image';
  if (isOn('lmr-mode-minimal', 'is-bg-minimal')) return 'minimal';
  return isOn('lmr-mode-color', 'is-bg-color') ? 'color' : '';
}

/** The colour that the player paints for its mode. */
function paintedColour() {
  const style = getComputedStyle(document.body);
  const accent =
    style.getPropertyValue('--lmr-mode-accent').trim() || style.getPropertyValue('--dominant-color');
  const layer = player()?.querySelector<HTMLElement>('.full-player-color-bg');
  return parseColour(accent) ?? (layer && !layer.hidden ? backgroundOf(layer) : null);
}

/** Whether the background of the player on the page is light. */
export function isLightChrome(): boolean {
  const mode = chromeMode();
  if (!COLOURED_MODES.includes(mode)) return false;
  if (mode === 'image') {
    const picture = player()?.querySelector<HTMLImageElement>('.full-player-bg-img');
    const sample = picture && !picture.hidden ? topColour(picture) : null;
    return !sample || isLightColour(sample);
  }
  const colour = paintedColour() ?? backgroundOf(document.body);
  return !colour || isLightColour(colour);
}

const modeRegistry = () => window.LmrPlayerWebDoor!.part<ModeRegistry>('web.registry');

/** The mode that the body names. Random listening has a screen of its own, whatever look is chosen. */
export function liveMode(): string {
  const marks = [...document.body.classList].filter(name => name.startsWith(MODE_MARK));
  const ids = marks.map(name => name.slice(MODE_MARK.length));
  return ids.includes('random') ? 'random' : (ids[0] ?? '');
}

export const chromeKind = (id: string) => modeRegistry()?.nativeChromeKind?.(id) ?? '';

/** What the native player screen wants while it is in front. */
export function overlayLightIcons(): boolean {
  const mode = chromeMode();
  const id = liveMode() || (mode === 'immersive' ? 'cloud' : mode);
  const registry = modeRegistry();
  if (registry?.nativePaperInk?.(id)) return false;
  const chrome = chromeKind(id);
  return chrome ? !PAPER_CHROMES.includes(chrome) : mode === 'immersive';
}

function nativePlayerScreen(): 'closed' | 'opening' | 'open' {
  const app = window.LumoraNativeApp;
  if (!app?.isNativePlayerUiOpen()) return 'closed';
  return app.isNativeOverlayReady() === false ? 'opening' : 'open';
}

export function wantDecision(): IconDecision {
  const layer = topLayer();
  if (layer) return { light: layerWantsLight(layer), why: `layer:${layer.id || layer.className}` };

  const screen = nativePlayerScreen();
  if (screen === 'open') return { light: overlayLightIcons(), why: 'native-overlay' };
  const isNight = document.documentElement.dataset['theme'] === 'dark';
  if (screen === 'closed' && bodyHas('lmr-full-player-open')) {
    // What lies over it without covering the top edge dims it, by night so much that even paper turns dark.
    if (isNight && window.LmrLayers!.coversPlayer()) return { light: true, why: 'player-dimmed' };
    const mode = chromeMode();
    return COLOURED_MODES.includes(mode)
      ? { light: !isLightChrome(), why: `player-${mode}` }
      : { light: true, why: 'player-other' };
  }

  if (bodyHas('lmr-immersive-active')) return { light: true, why: 'immersive' };
  const open = openScreenThat('onPaper');
  if (open) return { light: isNight, why: open.name };
  return isVisible(document.querySelector('.topbar'))
    ? { light: true, why: 'topbar' }
    : { light: isNight, why: 'default' };
}
