/**
 * Rows of cards that lead on: listening lists, authors, collections, types and genres. Each kind
 * stands on the recommend page and once more at the top of its own page.
 */
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { probe } from '../kernel/probe';
import { renewChildren } from '../kernel/renew-children';
import { inParallel } from '../kernel/request/in-parallel';
import type { ServerAnswer } from '../kernel/request/request';
import { whenIdle } from '../kernel/when-idle';
import type { WorkId } from '../kernel/work';
import { askHome, failureOf, isCancelled } from './home-requests';
import type { Home } from './home-state';
import { createPageMemory } from './page-memory';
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
  /** Shows what they showed last time, those of the first screen first, or where they will stand. */
  start(): void;
  load(kind: EntityKind): Promise<void>;
  /** Collections, types and genres. */
  loadGroups(): Promise<void>;
}

const memoryOf = (kind: EntityKind) =>
  createPageMemory<EntityRow[]>(`lmr_home_strip_${kind}_v1`, Array.isArray);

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

/** One row of cards on one page. */
interface Strip {
  kind: EntityKind;
  place: Place;
  wrap: HTMLElement;
  scroller: HTMLElement;
  /** Its name in reports. */
  report: string;
}

function stripOf(kind: EntityKind, place: Place): Strip {
  const { mark } = KINDS[kind];
  const id = `${place}-${mark}-rec`;
  const parts = { wrap: neededElement(id), scroller: neededElement(`${id}-scroller`) };
  return { kind, place, ...parts, report: `${place}.${mark}-rec` };
}

async function reportStrip({ wrap, scroller, report }: Strip, reason: string, poolN: number): Promise<void> {
  await whenIdle(REPORT_WITHIN_MS, 0);
  const told = {
    reason,
    n: scroller.children.length,
    hid: wrap.hidden ? 1 : 0,
    poolN,
    key: 'strip',
  } as const;
  probe(report, stripFacts(wrap, told));
}

export function createEntityStrips(home: Home): EntityStrips {
  const { state } = home;
  const kinds = Object.keys(KINDS) as EntityKind[];
  const strips = kinds.flatMap(kind => PLACES.map(place => stripOf(kind, place)));
  const isDrawn = (kind: EntityKind) =>
    strips.some(strip => strip.kind === kind && strip.scroller.children.length > 0);

  /** What each kind shows, as text. The server mostly sends the rows of last time again. */
  const shown = new Map<EntityKind, string>();

  function paint(kind: EntityKind, rows: EntityRow[], reason = 'ok', poolN = 0): void {
    const known = rows.filter(({ id }) => id);
    const text = JSON.stringify(known);
    const isNew = shown.get(kind) !== text;
    shown.set(kind, text);
    for (const strip of strips.filter(other => other.kind === kind)) {
      const cards = () => known.map(row => cardOf(kind, strip.place, row));
      // A picture that didn't come bears a style, and is asked for again.
      if (isNew || strip.scroller.querySelector('img[style]')) renewChildren(strip.scroller, cards());
      strip.wrap.hidden = known.length === 0;
      void reportStrip(strip, known.length || reason === 'fail' ? reason : 'empty', poolN);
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
      const answer = askHome<StripReply>(url);
      // Rows of last time stay, and hide the failure from the user alone.
      answer.fresh.catch(error => {
        if (isCancelled(error) || !isDrawn(kind)) return;
        for (const strip of strips) if (strip.kind === kind) void reportStrip(strip, 'fail', 0);
      });
      await answer.show(({ items = [], poolN }) => {
        paint(kind, items, 'ok', poolN);
        memoryOf(kind).write(items);
      });
    } catch (error) {
      if (!isCancelled(error) && !isDrawn(kind)) paint(kind, [], failureOf(error));
    }
  }

  function open(kind: EntityKind, id: string): void {
    if (kind === 'tingdan') state.ctx.openPlaylist(id);
    else home.catalog.openCatalogFromList(kind, id);
  }

  for (const { kind, place, scroller, report } of strips) {
    const idName = idNameOf(kind, place);
    scroller.addEventListener('click', event => {
      const id = (event.target as Element).closest<HTMLElement>('.home-work-item')?.dataset[idName];
      if (!id) return;
      event.stopPropagation();
      open(kind, id);
      probe(report, { reason: 'open', n: 1, hid: 0, poolN: 0, [idName]: id, key: `open-${id}` });
    });
  }

  return {
    start() {
      // Also where the server has failed already.
      for (const kind of kinds.filter(kind => !isDrawn(kind))) {
        const rows = memoryOf(kind).read();
        if (rows) paint(kind, rows);
      }
      void home.firstScreen.placed.then(() => {
        for (const { kind, wrap } of strips) if (!shown.has(kind)) wrap.hidden = false;
      });
    },
    load,
    loadGroups: () => inParallel(GROUPS, AT_ONCE, load),
  };
}
