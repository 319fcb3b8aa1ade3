/** What opens over the player's page. There is one at a time. */
import { sameWork, type WorkTrack } from '../../kernel/work';
import type { Layer } from '../../native/layers/layers';
import { reportSheet } from '../full/open-probes';
import type { PageState } from '../full/page-state';
import { clearPlayer, closersOf, type PageSheet } from './over-player';

/** A sheet whose choices may lead to another one. */
export interface ChoiceSheet extends PageSheet {
  pick(act: string): void;
}

/** Who chooses how to learn a work wants to find it there. */
const KEEPS_WORK = ['study', 'follow-rec'];

interface SheetOptions {
  name: 'comments' | 'share' | 'study' | 'follow-rec' | 'follow-save';
  element: HTMLElement;
  kind?: Layer['kind'];
  /** What else changes with the sheet. */
  onShow?(on: boolean): void;
  /** The user has left it without a choice. */
  onDismiss?(): void;
}

/** `settle` takes the sheet away once the user has chosen. */
export function createPageSheet(
  { core, els }: PageState,
  { name, element, kind = 'sheet', onShow, onDismiss }: SheetOptions,
): PageSheet & { settle(): void } {
  const key = `player-${name}`;
  const layers = () => window.LmrLayers!;
  const closers = closersOf(name);
  let kept: WorkTrack | null = null;
  let letEnd = () => {};

  function show(on: boolean): void {
    els.dim.hidden = !on;
    // What was chosen comes before the end of the work.
    if (!on) setTimeout(letEnd);
    else if (KEEPS_WORK.includes(name)) {
      kept = core.track;
      letEnd = core.end.wait();
    }
    onShow?.(on);
  }

  // Somebody has gone on to another one all the same, with the earphones or in the dark.
  core.on('trackchange', track => {
    if (kept && !sameWork(track, kept)) closers.hideNow();
  });

  return {
    open() {
      if (!layers().isOpen(key)) clearPlayer();
      layers().open({
        key,
        kind,
        element,
        show: () => show(true),
        hide(how) {
          show(false);
          if (how === 'closed') onDismiss?.();
        },
      });
      void reportSheet(`player.${name}.open`, element, name);
    },
    ...closers,
    settle: () => void layers().close(key, 'chosen'),
  };
}

/** Hears which choice of a sheet was tapped, or that it is to close. */
export function onChoice(element: HTMLElement, sheet: ChoiceSheet): void {
  element.addEventListener('click', ({ target }) => {
    const act = (target as Element).closest<HTMLElement>('[data-act]')?.dataset['act'];
    if (act === 'cancel') sheet.close();
    else if (act) sheet.pick(act);
  });
}
