import { emitPageEvent } from './page-events';

/** A short sentence for the user, painted by the content app's hub, whoever has something to say. */
export function toast(text: string): void {
  if (text) emitPageEvent('lmr-toast', text);
}
