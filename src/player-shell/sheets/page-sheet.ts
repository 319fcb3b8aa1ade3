/** What opens over the player's page. There is one at a time, each with a step of its own in the history. */
import { takeFocus } from '../../native/layers/take-focus';
import { reportSheet } from '../full/open-probes';
import { setDim } from '../full/page-gates';
import type { PageState } from '../full/page-state';

export interface PageSheet {
  open(): void;
  /** Another sheet takes its place. */
  hideNow(): void;
  /** Nothing follows, so the phone's own player page may take the screen back. */
  hideUi(): void;
  /** As the user closes it. */
  close(): void;
}

/** A sheet whose choices may lead to another one. */
export interface ChoiceSheet extends PageSheet {
  pick(act: string): void;
}

interface SheetOptions {
  name: 'comments' | 'share' | 'study' | 'follow-rec' | 'follow-save';
  element: HTMLElement;
  /** What else changes with the sheet. */
  onShow?(on: boolean): void;
  /** The user has left it without a choice. */
  onDismiss?(): void;
}

/** `settle` takes the sheet away once the user has chosen. */
export function createPageSheet(
  { els, sheets }: PageState,
  options: SheetOptions,
): PageSheet & { settle(): void } {
  const { name, element, onShow, onDismiss } = options;
  const key = `player-${name}`;
  const stack = () => window.LmrOverlayStack!;

  let giveFocusBack = () => {};

  function show(on: boolean): void {
    const isNew = on && element.hidden;
    element.hidden = !on;
    element.setAttribute('aria-hidden', String(!on));
    onShow?.(on);
    setDim(els, on);
    if (isNew) giveFocusBack = takeFocus(element);
    else if (!on) giveFocusBack();
  }

  function hideNow(): void {
    if (element.hidden) return;
    show(false);
    stack().detach(key);
  }

  function hideUi(): void {
    const isDismissed = !element.hidden;
    hideNow();
    window.LumoraNativeApp?.scheduleReleaseNativePlayerSheet();
    if (isDismissed) onDismiss?.();
  }

  return {
    hideNow,
    hideUi,
    open() {
      for (const other of sheets) other.hideNow();
      show(true);
      stack().push(key, hideUi);
      void reportSheet(`player.${name}.open`, element, name);
    },
    close() {
      if (!stack().closeUntil(key)) hideUi();
    },
    settle() {
      stack().discard(key);
      hideNow();
    },
  };
}

/** Hears which choice of a sheet was tapped, or that it is to close. */
export function onChoice(element: HTMLElement, sheet: ChoiceSheet): void {
  element.addEventListener('click', ({ target }) => {
    const act = (target as Element).closest<HTMLElement>('[data-act]')?.dataset['act'];
    if (act === 'cancel') sheet.close();
    else if (act) sheet.pick(act);
  });
}

/** Where the phone's own player page has the screen, it makes room for a sheet first. */
export function openOverNative(kind: string, open: () => void): void {
  const app = window.LumoraNativeApp!;
  if (app.isNativePlayerUiOpen()) app.openNativeWebSheet(open, kind);
  else open();
}
