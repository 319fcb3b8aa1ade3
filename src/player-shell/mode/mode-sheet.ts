/** Opens the page on which the user chooses how the player looks. */
import { lateSheet } from '../sheets/late-sheets';
import type { PlayerModeController } from './mode-controller';

export interface ModeSheet {
  show(): void;
  hide(): void;
}

export interface ModeSheetOptions {
  registry: PlayerModeController;
  fabEl: HTMLElement;
  sheetEl: HTMLElement;
  overlayEl: HTMLElement;
  listEl: HTMLElement;
  closeBtn: HTMLElement;
}

declare global {
  interface Window {
    LmrPlayerModeSheet?: { create(options: ModeSheetOptions): ModeSheet };
  }
}

/**
 * Opening and closing meet through this name: the picker is made with it and hide closes the layer
 * by it, so both must use the same one.
 */
const LAYER = 'player-mode';

function create(options: ModeSheetOptions): ModeSheet {
  const { fabEl, sheetEl } = options;
  const hide = () => void window.LmrLayers!.close(LAYER);
  const picker = lateSheet(sheets => sheets.createModePicker(LAYER, options, hide));
  const show = () => picker.use(made => made.show());
  // The element's hidden flag is read at each click, so the button still toggles rightly after the
  // sheet was closed by other means.
  fabEl.addEventListener('click', () => (sheetEl.hidden ? show() : hide()));
  return { show, hide };
}

export function installModeSheet(): void {
  window.LmrPlayerModeSheet = { create };
}
