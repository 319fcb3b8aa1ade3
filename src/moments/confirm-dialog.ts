/** The confirmation dialog of the social pages. A new question cancels the one before. */
import { neededElement } from '../kernel/element';
import { createDialogLayer } from '../native/layers/dialog-layer';

/**
 * "block" is truthy, so a caller that offers the third button has to compare with true to
 * recognise a plain yes.
 */
export type Choice = boolean | 'block';

interface Wording {
  confirmText?: string;
  /** A third button, which answers "block". */
  extraText?: string;
  /** Shows a "×" in the corner. */
  closable?: boolean;
}

/**
 * Answers the question that is open; with none open it does nothing.
 */
let settle: (choice: Choice) => void = () => {};

export const dismissQuestion = () => settle(false);

export function confirmDialog(message: string, title = '确认删除', wording: Wording = {}): Promise<Choice> {
  const part = (name: string) => neededElement(`confirmDialog${name}`);
  const overlay = part('Overlay');
  // Settles an earlier question with false before its wording is overwritten, so its caller isn't
  // left waiting.
  dismissQuestion();
  const layer = createDialogLayer(overlay, 'social-confirm', {
    focus: '#confirmDialogCancel',
    onHide: dismissQuestion,
  });
  part('Title').textContent = title;
  part('Message').textContent = message;
  part('Confirm').textContent = wording.confirmText ?? '确定';
  part('Extra').textContent = wording.extraText ?? '';
  part('Extra').hidden = !wording.extraText;
  part('Close').hidden = !wording.closable;
  // Matches the exact target: a click on the overlay itself cancels, while one on the message
  // finds no entry and does nothing.
  const choices = new Map<EventTarget | null, Choice>([
    [overlay, false],
    [part('Close'), false],
    [part('Cancel'), false],
    [part('Confirm'), true],
    [part('Extra'), 'block'],
  ]);
  // Assigned rather than added, so each question replaces the handler of the last.
  overlay.onclick = ({ target }) => {
    if (choices.has(target)) settle(choices.get(target)!);
  };
  layer.show();
  return new Promise(resolve => {
    settle = choice => {
      // Has to come before hide, whose onHide would otherwise answer false ahead of the real
      // choice.
      settle = () => {};
      layer.hide();
      resolve(choice);
    };
  });
}

/** As a personal home asks. */
export const confirmAction = (message: string) =>
  confirmDialog(message, '确认操作', { confirmText: '确认', closable: true });
