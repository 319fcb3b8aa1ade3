/** What the page says while the screen covers it would go unread, so the screen says it too. */

import { onPageEvent } from '../../kernel/page-events';
import { isScreenOpen } from '../../kernel/player-phase';
import { tell } from './screen-reads';
import { env } from './screen-state';

const FRESH_MS = 1000;

/** Said over a sheet, which may be about to close. */
let held = { message: '', at: 0 };

export function mirrorPageToasts(): void {
  onPageEvent('lmr-toast', message => {
    if (env.nativeSuspendKeys.size) held = { message, at: Date.now() };
    else if (isScreenOpen()) void tell('toast', { message });
  });
}

export function repeatHeldToast(): void {
  if (Date.now() - held.at < FRESH_MS) void tell('toast', { message: held.message });
  held.at = 0;
}
