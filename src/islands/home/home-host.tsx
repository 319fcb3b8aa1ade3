/** The grid of recommendations. The home page listens to presses on it as on the classic one. */
import { detailsOfCell, reportCover } from '../../home/work-cell';
import type { HomeGridIsland } from '../../home/work-grid';
import { coverSource, type WorkTrack } from '../../kernel/work';
import { createIsland, publishIsland } from '../island-frame';

const GRID = 'home-work-grid';
const CLASSIC_GRID = `${GRID}-legacy`;

const state = window.View!.record({ items: [] as readonly WorkTrack[], emptyCopy: '', playingId: '' });
/** The very same node is not compared again, so a further page costs its own cells only. */
const drawn = new WeakMap<WorkTrack, ReturnType<typeof cell>>();
/**
 * The classic grid's paint, once it has been handed over through setRepaint.
 */
let repaint: (() => void) | undefined;

/**
 * The address is the key, so another cover makes a new img and the old picture does not linger
 * while the new one loads.
 */
function cover(url?: string) {
  if (url) {
    const source = coverSource(url);
    return (
      <img
        key={url}
        class="home-work-cover lmr-picture"
        src={source}
        alt=""
        onLoad={reportCover}
        onError={reportCover}
      />
    );
  }
  return (
    <div class="home-work-cover home-work-cover--grad" aria-hidden="true">
      L
    </div>
  );
}

/**
 * Has the same structure as workCell gives the classic grid, so a change to one belongs in the
 * other. Here, though, the bars go away when play stops, while a classic badge keeps them.
 */
function cell(work: WorkTrack, isPlaying: boolean) {
  const details = detailsOfCell(work);
  const classes = isPlaying ? 'home-work-item is-playing' : 'home-work-item';
  return (
    <button key={work.id} class={classes} type="button" data-work-id={work.id || undefined}>
      <div class="home-work-image">{cover(work.cover_url)}</div>
      <div class="home-work-content">
        <div class="home-work-title">{work.title || '未命名'}</div>
        {details && <div class="home-work-desc">{details}</div>}
      </div>
      <span class="home-work-play" aria-hidden="true">
        {isPlaying && (
          <span class="home-work-eq">
            <b />
            <b />
            <b />
          </span>
        )}
      </span>
    </button>
  );
}

/**
 * Only the playing cell is built anew at each drawing. The others are remembered by their work
 * object, not by its id: a new object for the same work is drawn afresh, while a work edited in
 * place would go on showing its old cell.
 */
function cellOf(work: WorkTrack) {
  if (state.playingId && String(work.id) === state.playingId) return cell(work, true);
  if (!drawn.has(work)) drawn.set(work, cell(work, false));
  return drawn.get(work);
}

const island = createIsland({
  id: 'home',
  classic: `#${CLASSIC_GRID}`,
  // Whoever looks the grid up by its id is to find the one that shows.
  onOpen() {
    // The classic grid gives up its id before the first drawing, so the id is never there twice.
    // On closing, the frame uncovers the classic node while it still has the legacy id that the
    // selector needs, then unmounts the view, and only then is the id given back.
    const classic = document.getElementById(GRID)!;
    classic.id = CLASSIC_GRID;
    return () => {
      classic.id = GRID;
    };
  },
  // The grid's paint asks which side is active: on opening it fills the island and empties the
  // classic grid, on closing it draws the classic cells again.
  onSwap: () => repaint?.(),
  draw: () => (
    <div id={GRID} class={state.items.length || state.emptyCopy ? GRID : `${GRID} lmr-home-grid-boot`}>
      {state.items.map(cellOf)}
      {!state.items.length && state.emptyCopy && <p class="home-empty-inline">{state.emptyCopy}</p>}
    </div>
  ),
});

const bridge: HomeGridIsland = {
  active: island.active,
  // New items also clear the empty text, so setEmpty has to come after setItems, as it does in the
  // grid's paint.
  setItems: items => Object.assign(state, { items, emptyCopy: '' }),
  setPlaying: playingId => Object.assign(state, { playingId }),
  setEmpty: emptyCopy => Object.assign(state, { emptyCopy }),
  setRepaint(handler) {
    repaint = handler;
  },
};

publishIsland('Home', island, { forHome: () => bridge });
