/** Codes by SMS and e-mail: what counts as a phone and a code, and the button that asks for one. */
import { onAccountChange } from '../../kernel/page-events';
import { askServer, type Question } from '../../kernel/request/ask-server';

export const isPhone = (text: string): boolean => /^1[3-9]\d{9}$/.test(text);
export const isCode = (text: string): boolean => /^\d{6}$/.test(text);

const WAIT_S = 60;
const LABEL = '获取验证码';

/**
 * Counts down on the button, also over the time in which the page sleeps. The wait is that of one account, and of the
 * number that got the code.
 */
function startCountdown(button: HTMLButtonElement, number?: HTMLInputElement, sentTo = ''): () => void {
  const end = Date.now() + WAIT_S * 1000;
  button.disabled = true;
  let timer = window.setInterval(paint, 1000);
  onAccountChange(stop, { once: true });
  number?.addEventListener('input', compare);
  paint();
  compare();

  function compare(): void {
    if (number && number.value.trim() !== sentTo) stop();
  }

  function paint(): void {
    const left = Math.round((end - Date.now()) / 1000);
    if (left > 0) button.textContent = `${left}s`;
    else stop();
  }

  function stop(): void {
    if (!timer) return;
    clearInterval(timer);
    timer = 0;
    number?.removeEventListener('input', compare);
    button.disabled = false;
    button.textContent = LABEL;
  }

  return stop;
}

/**
 * Asks for a code, once at a time. The button then rests for a minute, or until the returned function
 * is called; null says that no code is coming. `number` is the field of the phone or address that gets it.
 */
export async function requestCode(
  button: HTMLButtonElement,
  question: Pick<Question, 'ask' | 'tell' | 'report'>,
  number?: HTMLInputElement,
): Promise<(() => void) | null> {
  const sentTo = number?.value.trim();
  const sent = await askServer({ ...question, button, refused: '发送失败' });
  return sent ? startCountdown(button, number, sentTo) : null;
}
