/**
 * Rows of cards that lead on: listening lists, authors, collections, types and genres. Each kind
 * stands on the recommend page and once more at the top of its own page.
 */
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { probe } from '../kernel/probe';
import type { ServerAnswer } from '../kernel/request';
import { readJson, writeJson } from '../kernel/storage';
import { whenIdle } from '../kernel/when-idle';
import type { WorkId } from '../kernel/work';
import { askHome, isCancelled } from './home-requests';
import type { Home } from './home-state';
import { runSome } from './page-load-order';
import { renewChildren } from './renew-children';
import { stripFacts } from './strip-facts';
import { cover } from './work-cell';

/** `mark` is the kind's name in files, elements and reports. */
const KINDS = {
  tingdan: { mark: 'tingdan', fallback: '听单', glyph: '听' },
  author: { mark: 'author', fallback: '作者', glyph: '作' },
  collection: { mark: 'heji', fallback: '合集', glyph: '集' },
  type: { mark: 'type', fallback: '类型', glyph: '类' },
  genre: { mark: 'ticai', fallback: '体裁', glyph: '裁' },
} as const;
const GROUPS = ['collection', 'type', 'genre'] as const;
const PLACES = ['home', 'tab'] as const;
const AT_ONCE = 2;
const REPORT_WITHIN_MS = 2000;

export type EntityKind = keyof typeof KINDS;
type Place = (typeof PLACES)[number];

interface EntityRow {
  id: WorkId;
  name?: string;
  cover_url?: string;
}

interface StripReply extends ServerAnswer {
  items?: EntityRow[];
  poolN?: number;
}

export interface EntityStrips {
  /** Shows what they showed last time. */
  start(): void;
  load(kind: EntityKind): Promise<void>;
  /** Collections, types and genres. */
  loadGroups(): Promise<void>;
}

const memoryOf = (kind: EntityKind) => `lmr_home_strip_${kind}_v1`;

/** The attribute that holds the entity's id, and the field that reports it. */
const idNameOf = (kind: EntityKind, place: Place) =>
  place === 'home' && (kind === 'tingdan' || kind === 'author') ? `${kind}Id` : 'recId';

function cardOf(kind: EntityKind, place: Place, { id, name, cover_url }: EntityRow): HTMLElement {
  const { fallback, glyph } = KINDS[kind];
  const idName = idNameOf(kind, place);
  const card = toElement(html`
    <button class="home-work-item" type="button">
      <div class="home-work-image">${cover(cover_url, glyph, idName !== 'recId')}</div>
      <div class="home-work-content"><div class="home-work-title">${name || fallback}</div></div>
    </button>`);
  card.dataset[idName] = String(id);
  return card;
}

export function createEntityStrips(home: Home): EntityStrips {
  const { state } = home;
  const partsOf = (kind: EntityKind, place: Place) => {
    const id = `${place}-${KINDS[kind].mark}-rec`;
    return { wrap: neededElement(id), scroller: neededElement(`${id}-scroller`) };
  };
  const isDrawn = (kind: EntityKind) => partsOf(kind, 'home').scroller.children.length > 0;

  async function report(kind: EntityKind, place: Place, reason: string, poolN: number): Promise<void> {
    await whenIdle(REPORT_WITHIN_MS, 0);
    const { wrap, scroller } = partsOf(kind, place);
    const told = {
      reason,
      n: scroller.children.length,
      hid: wrap.hidden ? 1 : 0,
      poolN,
      key: 'strip',
    } as const;
    probe(`${place}.${KINDS[kind].mark}-rec`, stripFacts(wrap, told));
  }

  function paint(kind: EntityKind, rows: EntityRow[], reason = 'ok', poolN = 0): void {
    const known = rows.filter(({ id }) => id);
    for (const place of PLACES) {
      const { wrap, scroller } = partsOf(kind, place);
      renewChildren(
        scroller,
        known.map(row => cardOf(kind, place, row)),
      );
      wrap.hidden = known.length === 0;
      void report(kind, place, known.length || reason === 'fail' ? reason : 'empty', poolN);
    }
    if (kind === 'tingdan') {
      window.LmrHomeLaneHold?.markTingdan();
      window.LmrHomeLaneHold?.markFirstPaint('tingdan');
    }
    if (kind === 'tingdan' || kind === 'author') home.firstScreen.settle(kind);
  }

  async function load(kind: EntityKind): Promise<void> {
    try {
      const url = `${state.ctx.libraryApi}/home-${KINDS[kind].mark}.php`;
      await askHome<StripReply>(url).then(({ success, items = [], poolN }) => {
        if (success) {
          paint(kind, items, 'ok', poolN);
          writeJson(memoryOf(kind), items);
        } else if (!isDrawn(kind)) paint(kind, []);
      });
    } catch (error) {
      if (!isCancelled(error) && !isDrawn(kind)) paint(kind, [], 'fail');
    }
  }

  function open(kind: EntityKind, id: string): void {
    if (kind === 'tingdan') state.ctx.openPlaylist(id);
    else home.catalog.openCatalogFromList(kind, id);
  }

  for (const kind of Object.keys(KINDS) as EntityKind[]) {
    for (const place of PLACES) {
      const idName = idNameOf(kind, place);
      partsOf(kind, place).scroller.addEventListener('click', event => {
        const id = (event.target as Element).closest<HTMLElement>('.home-work-item')?.dataset[idName];
        if (!id) return;
        event.stopPropagation();
        open(kind, id);
        const told = { reason: 'open', n: 1, hid: 0, poolN: 0, [idName]: id, key: `open-${id}` };
        probe(`${place}.${KINDS[kind].mark}-rec`, told);
      });
    }
  }

  return {
    start() {
      for (const kind of Object.keys(KINDS) as EntityKind[]) {
        const rows = readJson<EntityRow[] | null>(memoryOf(kind), null, Array.isArray);
        if (rows) paint(kind, rows);
      }
    },
    load,
    loadGroups: () =>
      runSome(
        GROUPS.map(kind => () => load(kind)),
        AT_ONCE,
      ),
  };
}
