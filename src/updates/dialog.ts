/** The questions that updates ask. Each is built when it is first needed. */

import { html, type Markup, toElement } from '../kernel/html';
import { concealLayer, revealLayer } from '../native/layers/take-focus';

export interface Dialog {
  layer: HTMLElement;
  open(): void;
  close(): void;
}

/** The layer takes the focus, keeps Tab among its buttons, and gives the focus back. */
export function asDialog(layer: HTMLElement, onEscape?: () => void): Dialog {
  layer.addEventListener('keydown', event => {
    if (event.key === 'Escape') onEscape?.();
    if (event.key !== 'Tab') return;
    event.preventDefault();
    const stops = [...layer.querySelectorAll<HTMLElement>('button:enabled')];
    if (event.shiftKey) stops.reverse();
    stops[(stops.indexOf(document.activeElement as HTMLElement) + 1) % stops.length]?.focus();
  });
  return {
    layer,
    // Not on a button: the question may come while the user types.
    open: () => revealLayer(layer),
    close: () => concealLayer(layer),
  };
}

interface Question {
  id: string;
  title: string;
  text: string;
  /** One `.btn-primary`, and a `.btn-ghost` if the user may decline. */
  buttons: Markup;
  onAgree(): void;
}

export function createDialog({ id, title, text, buttons, onAgree }: Question): Dialog {
  const layer = toElement(html`
    <div id="${id}" class="lmr-dialog lmr-update-dialog" role="dialog" aria-modal="true" aria-labelledby="${id}-title" tabindex="-1" hidden>
      <div class="lmr-dialog__card ${id}__card">
        <h2 id="${id}-title" class="${id}__title">${title}</h2>
        <p class="${id}__text">${text}</p>
        <div class="lmr-dialog__acts">${buttons}</div>
      </div>
    </div>`);
  const decline = layer.querySelector<HTMLElement>('.btn-ghost');
  const dialog = asDialog(layer, () => decline?.click());
  decline?.addEventListener('click', dialog.close);
  layer.querySelector('.btn-primary')!.addEventListener('click', onAgree);
  document.body.append(layer);
  if (!decline) return dialog;
  layer.dataset['takesBack'] = '';
  layer.addEventListener('cancel', dialog.close);
  return afterPlayer(dialog);
}

/** An offer waits until the player is closed: it would cover a reader's words, or lie under the phone's own screen. */
function afterPlayer(dialog: Dialog): Dialog {
  const watch = new MutationObserver(open);
  function open(): void {
    watch.disconnect();
    if (!document.body.classList.contains('lmr-full-player-open')) dialog.open();
    else watch.observe(document.body, { attributeFilter: ['class'] });
  }
  function close(): void {
    watch.disconnect();
    dialog.close();
  }
  return { ...dialog, open, close };
}
