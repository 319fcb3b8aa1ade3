/** 我的听单. Its cards carry their list's id, so the panel's own listener opens them. */
import type { LibraryCard, LibraryView } from '../../sync/playlists';
import { press } from '../bridging';
import { createIsland, publishIsland } from '../island-frame';

/**
 * Without cards and without an empty text a section draws just its heading, so nothing claims that
 * a list is empty before the first `setView`.
 */
const state = window.View!.record<LibraryView>({
  status: '',
  canRetry: false,
  created: { cards: [], emptyText: '' },
  favorited: { cards: [], emptyText: '' },
});

/**
 * The picture is keyed by its address: a changed cover gets a new element instead of showing the
 * old picture until the new one has loaded.
 */
const card = ({ id, name, cover, meta }: LibraryCard) => (
  <li key={id}>
    <button class="library-card" type="button" data-pl-id={id}>
      <span class="library-card-icon">
        <img key={cover} class="lmr-picture" src={cover} alt="" />
      </span>
      <span class="library-card-main">
        <span class="library-card-title">{name}</span>
        <span class="library-card-meta">{meta}</span>
      </span>
    </button>
  </li>
);

const section = (id: string, heading: string, { cards, emptyText }: LibraryView['created']) => (
  <>
    <h2 class="library-section-label">{heading}</h2>
    <ul id={id} class="library-list">
      {cards.map(card)}
      {!cards.length && emptyText ? <li class="empty-state">{emptyText}</li> : null}
    </ul>
  </>
);

/**
 * The classic part is whatever follows the host among its siblings, so an element added behind the
 * host counts as classic too.
 */
const island = createIsland({
  id: 'library',
  classic: '#library-view-host ~ *',
  draw: () => (
    <>
      <p id="library-view-note" class="lmr-note library-status">
        {state.status || null}
      </p>
      <button
        class="btn-ghost btn-sm library-retry"
        type="button"
        data-row="btn-library-retry"
        hidden={!state.canRetry}
        onClick={press('btn-library-retry')}
      >
        重试
      </button>
      {section('library-view-mine', '我创建的', state.created)}
      {section('library-view-saved', '我收藏的', state.favorited)}
    </>
  ),
});

publishIsland('Library', island, {
  snapshot: () => ({ ...state }),
  // Writes into the record that `draw` reads, which must stay the same object. A field that the
  // view leaves out keeps its former value.
  setView: (view: LibraryView) => Object.assign(state, view),
});
