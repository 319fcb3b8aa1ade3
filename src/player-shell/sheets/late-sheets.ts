/** What opens over the player comes in a script of its own, after the first screen. */
import { lateRoom, tellNotLoaded } from '../../kernel/late-room';
import { onPageEvent } from '../../kernel/page-events';
import { createLatest } from '../../kernel/request/latest';
import type { PlayerSheets } from './player-sheets';

declare global {
  interface Window {
    LmrPlayerSheets?: PlayerSheets;
  }
}

let load: () => Promise<void>;
const wishes = createLatest();

export function installLateSheets(): void {
  load = lateRoom('player-sheets', '#mini-playlist');
}

const placeNow = () => window.LmrLayers!.top();

export interface LateSheet<Sheet> {
  made(): Sheet | undefined;
  /** Before the script is there this waits, and is dropped when the user goes on to something else. */
  use(act: (made: Sheet) => void): void;
}

/** One that is made when it is first wanted. */
export function lateSheet<Sheet>(make: (sheets: PlayerSheets) => Sheet): LateSheet<Sheet> {
  let sheet: Sheet | undefined;
  const run = (act: (made: Sheet) => void) => act((sheet ??= make(window.LmrPlayerSheets!)));

  return {
    made: () => sheet,
    use(act) {
      if (window.LmrPlayerSheets) return run(act);
      const isNewest = wishes.begin();
      const place = placeNow();
      const isWanted = () => isNewest() && placeNow() === place;
      load().then(
        () => isWanted() && run(act),
        () => isWanted() && tellNotLoaded(),
      );
    },
  };
}

/**
 * At once, or when the script has come by itself: nobody hurries for this. It isn't for what measures the
 * page of this moment, which may have gone by then.
 */
export function onceSheets(act: (sheets: PlayerSheets) => unknown): void {
  if (window.LmrPlayerSheets) act(window.LmrPlayerSheets);
  else onPageEvent('lmr-player-sheets', () => act(window.LmrPlayerSheets!), { once: true });
}
