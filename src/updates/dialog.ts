/** The questions that updates ask. Each is built when it is first needed. */

import { html, type Markup, toElement } from '../kernel/html';
import type { LayerKind } from '../native/layers/layers';

export interface Dialog {
  layer: HTMLElement;
  open(): void;
  close(): void;
}

interface Question {
  id: string;
  title: string;
  text: string;
  /** One `.btn-primary`, and a `.btn-ghost` if the user may decline. */
  buttons: Markup;
  onAgree(): void;
  /** Without it the question comes unasked. */
  kind?: LayerKind;
}

export function createDialog({ id, title, text, buttons, onAgree, kind }: Question): Dialog {
  const layer = toElement(html`
    <div id="${id}" class="lmr-dialog lmr-update-dialog" role="dialog" aria-modal="true" aria-labelledby="${id}-title" hidden>
      <div class="lmr-dialog__card ${id}__card">
        <h2 id="${id}-title" class="${id}__title">${title}</h2>
        <p class="${id}__text">${text}</p>
        <div class="lmr-dialog__acts">${buttons}</div>
      </div>
    </div>`);
  const decline = layer.querySelector<HTMLElement>('.btn-ghost');
  const close = () => void window.LmrLayers!.close(id);
  decline?.addEventListener('click', close);
  layer.addEventListener('keydown', ({ key }) => key === 'Escape' && decline?.click());
  layer.querySelector('.btn-primary')!.addEventListener('click', onAgree);
  document.body.append(layer);
  return {
    layer,
    open: () =>
      window.LmrLayers!.open({ key: id, kind: kind ?? (decline ? 'offer' : 'demand'), element: layer }),
    close,
  };
}
