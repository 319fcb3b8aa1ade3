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

export function createOffers(isStageOpen: () => boolean, open: (offer: Layer) => void) {
  let waiting: Layer[] = [];
  let timer = 0;

  const mustWait = () =>
    isStageOpen() || document.body.classList.contains('lmr-full-player-open') || holdsUnsentText();

  function look(): void {
    clearTimeout(timer);
    if (!waiting.length) return;
    if (mustWait()) timer = window.setTimeout(look, LOOK_MS);
    else for (const offer of waiting.splice(0)) open(offer);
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
