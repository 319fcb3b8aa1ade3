/** Signs in by itself once a password manager has filled account and password. */
import { element } from '../../kernel/element';
import { isForWord } from '../../kernel/is-for-word';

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
  /** The password as the user has typed it; null when it was filled in. */
  let typedPassword: string | null = '';
  const typing = () => Date.now() - typedAt < TYPING_MS;
  const cancel = () => clearTimeout(timer);

  function submitFilled(): void {
    const isFilled = password?.value && password.value !== typedPassword;
    if (!typing() && name?.value.trim() && isFilled) submit();
  }

  for (const field of [name, password]) {
    field?.addEventListener('input', event => {
      onInput();
      const isByHand = isTyped(event as InputEvent);
      if (field === password) typedPassword = isByHand ? password.value : null;
      if (isByHand) {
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
    if (event.key !== 'Enter' || isForWord(event)) return;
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
