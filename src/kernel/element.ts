declare const __DEV__: boolean | undefined;

/**
 * An element that the page's markup promises. When it is missing the caller gets null and
 * goes on without it; a development build says so in the console.
 */
export function element<T extends HTMLElement = HTMLElement>(id: string): T | null {
  const found = document.getElementById(id) as T | null;
  if (!found && typeof __DEV__ !== 'undefined' && __DEV__) console.error(`The page has no element #${id}`);
  return found;
}

/** An element that a module cannot work without. */
export function neededElement<T extends HTMLElement = HTMLElement>(id: string): T {
  const found = document.getElementById(id) as T | null;
  if (!found) throw new Error(`The page has no element #${id}`);
  return found;
}
