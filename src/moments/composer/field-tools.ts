/** What the composer and the reply bar both have beside their field: emojis, one picture, a counter. */
import { html, paint } from '../../kernel/html';
import { isForWord } from '../../kernel/is-for-word';

const commonEmojis = [...'😀😃😄😁😆😅😂🤣😊😇🙂🙃😉😌😍🥰😘😗😙😚😋😛😝😜🤪🤨🧐🤓😎🤩'];

/** Replaces a stretch of the text as if it were typed. */
export function typeInto(
  field: HTMLTextAreaElement,
  text: string,
  from = field.selectionStart,
  to = field.selectionEnd,
): void {
  if (field.readOnly || field.disabled) return;
  field.setRangeText(text, from, to, 'end');
  field.focus();
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

export function onTapOutside(inside: Element[], run: (event: MouseEvent) => void): void {
  document.addEventListener(
    'click',
    event => inside.some(part => event.composedPath().includes(part)) || run(event),
    true,
  );
}

/** Escape closes the menu that lies open beside its button, and not the page with it. */
export function onEscape(host: HTMLElement, openMenu: string, close: (menu: Element) => void): void {
  // Whoever opens it may leave the focus in the field, and Safari gives none to a button that is clicked.
  document.addEventListener('keydown', event => {
    const menu = event.key === 'Escape' && !isForWord(event) && host.querySelector(openMenu);
    // Back closes a page, and leaves the menu open there.
    if (!menu || !menu.getClientRects().length) return;
    const layer = window.LmrLayers!.top()?.element ?? document;
    if (!layer.contains(menu)) return;
    event.preventDefault();
    if (menu.contains(document.activeElement)) (menu.previousElementSibling as HTMLElement).focus();
    close(menu);
  });
}

export function bindEmojis(field: HTMLTextAreaElement, button: Element, picker: Element, cell: string): void {
  const show = (on?: boolean) =>
    button.setAttribute('aria-expanded', String(picker.classList.toggle('show', on)));
  paint(
    picker,
    html`${commonEmojis.map(emoji => html`<button class="${cell}" type="button">${emoji}</button>`)}`,
  );
  button.addEventListener('click', () => show());
  picker.addEventListener('click', ({ target }) => {
    if (target === picker) return;
    typeInto(field, (target as Element).textContent!);
    show(false);
  });
  onTapOutside([button, picker], () => show(false));
  onEscape(picker.parentElement!, '.emoji-picker.show', () => show(false));
}

/** The preview holds the picture and the button that removes it. */
export function bindPicture(
  button: Element,
  input: HTMLInputElement,
  preview: HTMLElement,
  tell: (text: string) => void,
  onPick: () => void,
) {
  const image = preview.querySelector('img')!;
  let file: File | undefined;

  function show(picked?: File): void {
    if (picked === file) return;
    URL.revokeObjectURL(image.src);
    file = picked;
    preview.hidden = !picked;
    if (picked) image.src = URL.createObjectURL(picked);
    else image.removeAttribute('src');
  }

  function take(picked?: File): void {
    show(picked);
    onPick();
  }

  button.addEventListener('click', () => input.click());
  preview.querySelector('button')!.addEventListener('click', () => take());
  input.addEventListener('change', () => {
    const picked = input.files?.[0];
    if (picked?.type.startsWith('image/')) take(picked);
    else if (picked) tell('请选择图片文件');
    // Otherwise the same file can't be picked a second time.
    input.value = '';
  });
  return { file: () => file, show };
}

/** True while the text is within the limit. */
export function paintCounter(counter: Element, { value }: HTMLTextAreaElement, most: number): boolean {
  counter.textContent = `${value.length}/${most}`;
  return !counter.classList.toggle('warning', value.length > most);
}
