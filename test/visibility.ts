import { onTestFinished } from 'vitest';

/** Hides the page or shows it again, as when the user leaves the app and comes back. */
export function setPageHidden(hidden: boolean): void {
  Object.defineProperty(document, 'hidden', { configurable: true, value: hidden });
  document.dispatchEvent(new Event('visibilitychange'));
  onTestFinished(() => void Reflect.deleteProperty(document, 'hidden'));
}
