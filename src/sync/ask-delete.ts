/*
 * Puts a question before the user as a modal dialog and gives the answer as a promise of true or
 * false. A tap only records the choice and closes the layer; the promise settles in `hide`, which
 * the layer manager gets along with the element.
 */
import { html, toElement } from '../kernel/html';

const KEY = 'ask-delete';

/** Whether the user is sure, once they have read what would be gone for good. */
export function askDelete(title: string, question: string): Promise<boolean> {
  const element = toElement(html`
    <div class="lmr-dialog lmr-ask-delete" role="dialog" aria-modal="true" aria-label="${title}" hidden>
      <div class="lmr-dialog__card">
        <h2>${title}</h2>
        <p>${question}</p>
        <div class="lmr-dialog__acts">
          <button class="btn-ghost" type="button">取消</button>
          <button class="btn-primary" type="button">删除</button>
        </div>
      </div>
    </div>`);
  let isSure = false;
  element.addEventListener('click', ({ target }) => {
    const choice = (target as Element).closest('button');
    // A tap on the card's text changes nothing. One on the backdrop has no button, goes on and
    // counts as no.
    if (!choice && target !== element) return;
    isSure = choice?.classList.contains('btn-primary') ?? false;
    window.LmrLayers!.close(KEY);
  });
  document.body.append(element);
  return new Promise(resolve => {
    window.LmrLayers!.open({
      key: KEY,
      kind: 'dialog',
      element,
      ofAccount: true,
      // Whatever closes the layer without a tap on the second button leaves `isSure` false.
      hide() {
        element.remove();
        resolve(isSure);
      },
    });
  });
}
