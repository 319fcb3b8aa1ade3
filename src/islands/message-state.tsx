/*
 * Makes the message pages' state at the first call and hands out that same object from then on. A
 * marker element, found by its id or added hidden to the given root, carries the current screen as
 * `data-screen`.
 */
import { app, record } from './view-runtime';

/** Where the message pages stand; positions are fractions of the page's width. */
export interface MessageState {
  screen: string;
  page: number;
  list: number;
  detail: number;
}

const MARKER_ID = 'lmr-message-view';

export function createMessageState(): (root?: Element | null) => MessageState {
  let state: MessageState | undefined;
  return root => {
    // The first call settles the marker as well; a root given later is not looked at.
    if (state) return state;
    const made = record<MessageState>({ screen: 'closed', page: 0, list: 1, detail: 1 });
    const marker = document.getElementById(MARKER_ID) ?? (root && addMarker(root));
    if (marker) app(marker, () => <div class="lmr-message-view" data-screen={made.screen} />);
    state = made;
    return made;
  };
}

function addMarker(root: Element): HTMLElement {
  const marker = document.createElement('div');
  marker.id = MARKER_ID;
  marker.hidden = true;
  root.append(marker);
  return marker;
}
