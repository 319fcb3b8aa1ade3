/** History and favourites. The hidden classic list holds the same rows, and a tap goes to the one in that place. */
import type { ListView } from '../../sync/work-row';
import { allowOnly, click } from '../bridging';
import { createIsland, publishIsland } from '../island-frame';
import { rowFace } from '../work-row-face';

export function installWorkList(name: 'History' | 'Favorites'): void {
  // "Favorites" gives "favorites", and from it "#profile-favorites-list" for the classic list and
  // "favorites-view-list" for the island's own.
  const id = name.toLowerCase();
  const classicList = `#profile-${id}-list`;
  const state = window.View!.record<{ view: ListView }>({ view: { hint: '', rows: [] } });

  // Rows are matched by place, not by id: index 2 presses the button inside the classic list's
  // third child. Both lists must therefore hold the same rows in the same order.
  const pressIn = (button: string) => (index: number) =>
    click(document.querySelector(classicList)?.children[index]?.querySelector<HTMLElement>(button));
  // For the history the spread adds nothing, so `remove` is not among its actions.
  const invoke = allowOnly({
    play: pressIn('.work-row-btn'),
    retry: pressIn('.list-retry'),
    ...(name === 'Favorites' && { remove: pressIn('.profile-work-remove') }),
  });

  const action = (kind: string, text: string, onClick: () => unknown) => (
    <button class={`${kind} btn-ghost btn-sm`} type="button" onClick={onClick}>
      {text}
    </button>
  );

  function items({ rows, emptyText, isWaiting, canRetry, canRemove }: ListView) {
    // Waiting goes first: neither rows nor the empty text show while it lasts.
    if (isWaiting) {
      return (
        <li class="lmr-waiting" aria-hidden="true">
          <i />
          <i />
          <i />
          <i />
        </li>
      );
    }
    // No row is drawn here, so the retry goes to place 0, the classic list's first child, which
    // has to hold the retry button.
    if (!rows.length && emptyText) {
      return (
        <li class="empty-state">
          {emptyText}
          {canRetry && action('list-retry', '重试', () => invoke('retry', 0))}
        </li>
      );
    }
    // The key is the row's id but the action takes its place, counted anew at each drawing: once
    // the first row is gone, the second one presses place 0.
    return rows.map((row, index) => (
      <li key={row.id} class="work-row" data-id={row.id}>
        <button class="work-row-btn" type="button" onClick={() => invoke('play', index)}>
          {rowFace(row)}
        </button>
        {canRemove && action('profile-work-remove', '取消收藏', () => invoke('remove', index))}
      </li>
    ));
  }

  const island = createIsland({
    id,
    classic: `#profile-${id}-hint, ${classicList}`,
    draw: () => (
      <>
        <p id={`${id}-view-hint`} class="profile-overlay-hint">
          {state.view.hint}
        </p>
        <ul id={`${id}-view-list`} class="profile-work-list works-list profile-overlay-list">
          {items(state.view)}
        </ul>
      </>
    ),
  });

  publishIsland(name, island, {
    invoke,
    snapshot: () => state.view,
    // Replaces the view as a whole, so a flag such as `isWaiting` ends when the next view leaves
    // it out.
    setView(view: ListView) {
      state.view = view;
    },
  });
}
