/** The pages of the ranks, drawn into the track that the discover tab slides. */

import type { RankItem, RankKind } from '../../discover/rank-entities';
import {
  type DiscoverRankRow,
  type RankIsland,
  type RankLook,
  rankListClass,
} from '../../discover/rank-pages';
import { allowOnly } from '../bridging';
import { createIsland, publishIsland } from '../island-frame';
import { rowFace } from '../work-row-face';

const track = document.getElementById('discover-rank-track');
const tabs = document.querySelectorAll<HTMLElement>('#discover-rank-tabs .mini-queue-tab[data-rank]');
/**
 * The order of the tabs is the order in which the pages are drawn.
 */
const order = [...tabs].map(tab => tab.dataset['rank'] as RankKind);

const state = window.View!.record({
  ranks: {} as Partial<Record<RankKind, { rows: DiscoverRankRow[]; look: RankLook }>>,
});
/** What the pages say until their ranks have come. */
const firstTexts = order.map(
  kind => track?.querySelector(`[data-rank="${kind}"] .discover-empty`)?.textContent,
);
/**
 * Stays empty until setHandlers is called, and until then every action does nothing. The table
 * below looks it up at each call, so new handlers also serve rows that are already drawn.
 */
let actions: Parameters<RankIsland['setHandlers']>[0] | undefined;
const invoke = allowOnly<{ kind: RankKind; row: RankItem }>({
  openEntity: told => actions?.openEntity(told),
  playWork: told => actions?.playWork(told),
  prefetchWork: told => actions?.prefetchWork(told),
});

/**
 * A row either opens an entity or plays a work. For a work, the press already asks for the
 * prefetch and the click then plays it; an entity's press does nothing.
 */
function row(
  kind: RankKind,
  { key, idx, title, meta, cover, topWork, raw }: DiscoverRankRow,
  entity: boolean,
) {
  const told = { kind, row: raw };
  const end = entity ? topWork && <span class="discover-rank-top-work">{topWork}</span> : undefined;
  return (
    <li key={key} class="work-row">
      <button
        class="work-row-btn"
        type="button"
        data-rank-idx={idx}
        onPointerDown={() => entity || invoke('prefetchWork', told)}
        onClick={() => invoke(entity ? 'openEntity' : 'playWork', told)}
      >
        {rowFace({ cover, title, meta: meta || undefined }, end)}
      </button>
    </li>
  );
}

/**
 * A page without rows shows the text of its look. If that is missing, or no rank was set yet, it
 * falls back to the text read from the classic page at the start.
 */
function page(kind: RankKind, index: number) {
  const rank = state.ranks[kind];
  return (
    <div key={kind} class="mini-queue-page" data-rank={kind}>
      {rank?.rows.length ? (
        <ul class={rankListClass(rank.look)}>{rank.rows.map(each => row(kind, each, rank.look.entity))}</ul>
      ) : (
        <p class="discover-empty">{rank?.look.empty ?? firstTexts[index]}</p>
      )}
    </div>
  );
}

const island = createIsland({
  id: 'discover',
  // With no tabs there are no pages to draw. Null makes the frame's mount return before it changes
  // anything, so the classic track stays as it is.
  place: () => (order.length ? track : null),
  staysVisible: true,
  // The island draws into the very element that holds the classic pages, so these are remembered
  // before the first drawing. On closing, the frame unmounts the view first and then runs the
  // answer, which puts the same nodes back with their listeners.
  onOpen() {
    const classicPages = [...track!.children];
    return () => track!.replaceChildren(...classicPages);
  },
  // Called on opening and on closing; in the second case the classic pages are already back in the
  // track.
  onSwap: () => window.LmrDiscoverRank?.replayPaints(),
  draw: () => order.map(page),
});

const bridge: RankIsland = {
  active: island.active,
  setHandlers(handlers) {
    actions = handlers;
  },
  // Replaces the whole ranks object instead of editing it; the other kinds keep their rows.
  setRank(kind, rows, look) {
    state.ranks = { ...state.ranks, [kind]: { rows, look } };
  },
};

publishIsland('Discover', island, { forDiscover: () => ({ ...bridge, invoke }) });
