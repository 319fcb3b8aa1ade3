/**
 * The slide of the message pages: the list and what lies over it come in from the right and push
 * the page beneath aside. The style sheet animates; this writes only where a slide starts and ends.
 */
import type { MessageState } from '../islands/message-state';

/** Fractions of the page's width: the page beneath, the list, and the page that lies over the list. */
export type Offsets = readonly [page: number, list: number, detail: number];

export const CLOSED: Offsets = [0, 1, 1];

/** Slide of 320 ms, and some time for an event that never comes. */
const SETTLE_MS = 400;

interface MessageSlide {
  state(): MessageState;
  offsets(): Offsets;
  place(offsets: Offsets): void;
  /** A later slide takes over; `done` of the earlier one never runs. */
  run(from: Offsets, to: Offsets, done: () => void, linear?: boolean): void;
  clear(): void;
}

export function createMessageSlide(listId: string, detailIds: readonly string[]): MessageSlide {
  let known: MessageState | undefined;
  let newest = 0;
  const app = () => document.getElementById('app')!;
  const panes = () => [listId, ...detailIds].map(id => document.getElementById(id));

  /** The runtime of components comes with a later list, so the record is asked for when first needed. */
  function state(): MessageState {
    known ??= window.View?.lmrMessage?.(document.getElementById('lmr-message-root')) ?? {
      screen: 'closed',
      page: 0,
      list: 1,
      detail: 1,
    };
    return known;
  }

  function place([page, list, detail]: Offsets): void {
    const width = Math.max(innerWidth || 360, 1);
    Object.assign(state(), { page, list, detail });
    app().classList.add('lmr-page-slide');
    app().style.setProperty('--lmr-page-x', `${page * width}px`);
    for (const pane of panes()) {
      if (pane) pane.style.transform = `translateX(${(pane.id === listId ? list : detail) * width}px)`;
    }
  }

  function run(from: Offsets, to: Offsets, done: () => void, linear = false): void {
    const mine = ++newest;
    let timer = 0;
    const finish = () => {
      clearTimeout(timer);
      moving?.removeEventListener('transitionend', onEnd);
      if (mine !== newest) return;
      place(to);
      app().classList.remove('lmr-page-slide-linear');
      done();
    };
    const moving = document.getElementById(detailIds[0]!);
    // What moves inside the pane ends transitions too.
    const onEnd = (event: Event) => event.target === moving && finish();
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return finish();
    place(from);
    app().getBoundingClientRect();
    app().classList.toggle('lmr-page-slide-linear', linear);
    place(to);
    moving?.addEventListener('transitionend', onEnd);
    timer = window.setTimeout(finish, SETTLE_MS);
  }

  return {
    state,
    offsets: () => [state().page, state().list, state().detail],
    place,
    run,
    clear() {
      app().classList.remove('lmr-page-slide', 'lmr-page-slide-linear');
      app().style.removeProperty('--lmr-page-x');
      for (const pane of panes()) pane?.style.removeProperty('transform');
      if (known) Object.assign(known, { screen: 'closed', page: 0, list: 1, detail: 1 });
    },
  };
}
