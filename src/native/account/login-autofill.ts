/** Signs in by itself once a password manager has filled account and password. */
import { element } from '../../kernel/element';

const FILL_MS = 800;
/** Whoever has just typed is not done yet. */
const TYPING_MS = 500;

export interface Autofill {
  cancel(): void;
}

function isTyped({ inputType }: InputEvent): boolean {
  return /^(insert|delete|history)/.test(inputType ?? '') && inputType !== 'insertReplacementText';
}

/** `onInput` hears every change, `submit` sends the form, `enter` does what the button does. */
export function watchAutofill(onInput: () => void, submit: () => void, enter: () => void): Autofill {
  const name = element<HTMLInputElement>('loginUsername');
  const password = element<HTMLInputElement>('loginPassword');
  let timer = 0;
  let typedAt = 0;
  const typing = () => Date.now() - typedAt < TYPING_MS;
  const cancel = () => clearTimeout(timer);

  function submitFilled(): void {
    if (!typing() && name?.value.trim() && password?.value) submit();
  }

  for (const field of [name, password]) {
    field?.addEventListener('input', event => {
      onInput();
      if (isTyped(event as InputEvent)) {
        typedAt = Date.now();
        cancel();
      } else if (!typing()) {
        cancel();
        timer = window.setTimeout(submitFilled, FILL_MS);
      }
    });
  }
  password?.addEventListener('change', submitFilled);
  name?.addEventListener('keydown', event => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    password?.focus();
  });
  password?.addEventListener('keydown', event => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    enter();
  });
  return { cancel };
}
