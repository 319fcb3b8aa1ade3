/** Questions that come unasked wait for a moment at which they cost the user nothing. */
import type { Layer } from './layers';

const LOOK_MS = 500;
/** A search can be typed anew, and its field keeps the text. */
const FIELDS =
  'input:read-write:not([enterkeyhint="search"], [hidden]), textarea:read-write, [contenteditable]:not([contenteditable="false"])';

/** A field on the screen holds what the user has typed, and nothing has taken it yet. */
function holdsUnsentText(): boolean {
  return [...document.querySelectorAll<HTMLElement>(FIELDS)].some(field => {
    const isInput = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
    const text = isInput ? field.value : field.textContent;
    const given = isInput ? field.defaultValue : '';
    return Boolean(text?.trim()) && text !== given && field.getClientRects().length > 0;
  });
}

export function createOffers(isBarred: () => boolean, open: (offer: Layer) => void) {
  let waiting: Layer[] = [];
  let timer = 0;

  const mustWait = () =>
    isBarred() || document.body.classList.contains('lmr-full-player-open') || holdsUnsentText();

  function look(): void {
    clearTimeout(timer);
    if (!waiting.length) return;
    timer = window.setTimeout(look, LOOK_MS);
    while (waiting.length && !mustWait()) open(waiting.shift()!);
  }

  function drop(key: string): void {
    waiting = waiting.filter(offer => offer.key !== key);
  }

  return {
    add(offer: Layer): void {
      drop(offer.key);
      waiting.push(offer);
      look();
    },
    drop,
  };
}
