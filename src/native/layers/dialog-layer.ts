/** The dialogs whose styles go by the class `show`. */
import type { Layer } from './layers';

export interface DialogLayer {
  isOpen(): boolean;
  show(): void;
  /** False when it was closed already. */
  hide(): boolean;
}

/** `onHide` runs by whichever road it closes. */
export function createDialogLayer(
  element: HTMLElement,
  key: string,
  { kind = 'dialog', focus, onHide }: Partial<Layer> & { onHide?(): void } = {},
): DialogLayer {
  const mark = (shown: boolean) => void element.classList.toggle('show', shown);
  return {
    isOpen: () => window.LmrLayers!.isOpen(key),
    show: () =>
      window.LmrLayers!.open({
        key,
        kind,
        element,
        focus,
        show: () => mark(true),
        hide() {
          mark(false);
          onHide?.();
        },
      }),
    hide: () => window.LmrLayers!.close(key),
  };
}
