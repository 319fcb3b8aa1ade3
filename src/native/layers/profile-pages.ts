/**
 * The pages that lie over the profile tab. One named "profile-account" has the panel
 * "profile-account-overlay" and the back button "profile-account-close".
 */
import { element } from '../../kernel/element';
import { toast } from '../../kernel/toast';

const OPEN_CLASS = 'lmr-profile-overlay-open';
/** A closed page keeps none of them. */
const SECRETS = 'input[type="password"], input[autocomplete="one-time-code"]';

const layers = () => window.LmrLayers!;

export const isOverlayOpen = (name: string) => layers().isOpen(name);

/**
 * Gives a function that closes the page once the server has answered. If the user has left it meanwhile, it
 * closes nothing: the page may be open again, with something new in it.
 */
export function closeWhenAnswered(name: string): () => void {
  const isSame = layers().watch(name);
  return () => void (isSame() && layers().close(name));
}

/** What the server says to a page that was left meanwhile reaches the user as a toast. */
export function tellWhenAnswered(name: string, tell: (text: string) => void): (text: string) => void {
  const isSame = layers().watch(name);
  return text => (isSame() ? tell(text) : toast(text));
}

/** Opens a page that has a name of another kind. */
export function showPage(key: string, page: HTMLElement, onHide?: () => void): void {
  layers().open({
    key,
    kind: 'page',
    element: page,
    focus: 'button:enabled, input:enabled',
    show: () => document.body.classList.add(OPEN_CLASS),
    hide() {
      for (const secret of page.querySelectorAll<HTMLInputElement>(SECRETS)) secret.value = '';
      // The app's bars come back with the last page that closes.
      const others = document.querySelector(`.profile-overlay:not([hidden], #${page.id})`);
      document.body.classList.toggle(OPEN_CLASS, others !== null);
      onHide?.();
    },
  });
}

export function showOverlay(name: string, onHide?: () => void): void {
  const page = document.getElementById(`${name}-overlay`);
  if (page) showPage(name, page, onHide);
}

/** Goes back from the page, as its back button does, and from all that was opened from it. */
export function closeOverlay(name: string): void {
  layers().close(name);
}

export function bindBackButton(name: string): void {
  element(`${name}-close`)?.addEventListener('click', () => closeOverlay(name));
}

/** A tap on the element opens the page; `onOpen` fills it. */
export function bindOverlay(openerId: string, name: string, onOpen?: () => void, onHide?: () => void): void {
  bindBackButton(name);
  element(openerId)?.addEventListener('click', () => {
    showOverlay(name, onHide);
    onOpen?.();
  });
}
