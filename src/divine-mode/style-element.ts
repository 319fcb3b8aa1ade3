/** Puts the rules last in the head, in place of the element of that id. */
export function putStyle(id: string, rules: string): HTMLStyleElement {
  document.getElementById(id)?.remove();
  return document.head.appendChild(
    Object.assign(document.createElement('style'), { id, textContent: rules }),
  );
}
