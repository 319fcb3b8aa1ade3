/** The store's themes among the looks that the user can choose from. */

import { html, type Markup } from '../../../kernel/html';
import { flag, probe } from '../../../kernel/probe';
import type { CardState } from './theme-engine';
import type { SkinCatalogItem } from './theme-manifest';

/**
 * Draws the cards of the store's themes and answers what the sheet asks about them. The items come
 * from the engine's catalogue, are picked by category or by place in the list, and go through
 * storeCard, which takes badge and picture from the engine at that moment. The pictures carry a
 * key in their markup, by which the binder from createDurableThumbs later swaps in cached
 * addresses, so it has to run after the cards are in the page.
 */
const NEWEST = 3;
/**
 * An empty text draws no badge.
 */
const BADGES: Record<CardState, string> = {
  'need-update': '需更新',
  downloading: '下载中',
  ready: '',
  'ready-need-shell': '需更新',
  'need-shell': '需更新',
  idle: '未下载',
};

const allItems = () => window.LmrThemeEngine?.catalog()?.items ?? [];

/**
 * The engine can be taken for granted inside the filter: without it allItems is empty and the
 * callback never runs.
 */
export const storeItemsOf = (category: string) =>
  category === 'classic'
    ? []
    : allItems().filter(item => item.cat === category && !window.LmrThemeEngine!.itemNeedUpdate(item));

/** The name under which a picture is kept, whatever folder a new bundle has it in. */
export function thumbKey(kind: string, id: string, url: string): string {
  // `a/fire.jpg?v=2` becomes `fire.jpg`, so neither folder nor query changes the key. An address
  // that ends in a slash leaves no file name, and the id steps in.
  const file = url.split(/[?#]/, 1)[0]!.split('/').pop();
  return `thumb:${kind}:${file || id}:cover`;
}

export function storeCard(item: SkinCatalogItem, current: string): Markup {
  const { id, name, desc } = item;
  const state = window.LmrThemeEngine!.cardState(id);
  const picture = window.LmrThemeEngine!.thumbUrl(item);
  // Only this state disables the card. The two need-shell states show the same badge but can still
  // be pressed.
  const isOff = state === 'need-update';
  return html`
    <button class="full-player-mode-card full-player-mode-option full-player-mode-option--store${isOff ? ' is-disabled' : ''}"
      type="button" data-store-id="${id}" ${isOff && html`disabled`}>
      <span class="full-player-mode-card__thumb">
        ${picture && html`<img src="${picture}" data-lmr-thumb-key="${thumbKey('store', id, picture)}" width="3" height="4" alt="" draggable="false">`}
        <span class="full-player-mode-card__marks">
          ${id === current && html`<span class="full-player-mode-card__using">使用中</span>`}
          ${BADGES[state] && html`<span class="full-player-mode-card__store">${BADGES[state]}</span>`}
        </span>
      </span>
      <span class="full-player-mode-card__name">${name}</span>
      <span class="full-player-mode-card__desc">${desc}</span>
    </button>`;
}

export function newestBlock(current: string): Markup {
  // Newest means last in the catalogue, so its order decides. Fewer than three items are shown as
  // they are, and with none the section is hidden.
  const items = allItems().slice(-NEWEST);
  return html`
    <section id="full-player-mode-latest" class="full-player-mode-latest" data-store-block="latest" ${!items.length && html`hidden`}>
      <p class="full-player-mode-sheet__section">新主题推荐</p>
      <div class="full-player-mode-block__grid">${items.map(item => storeCard(item, current))}</div>
    </section>`;
}

/** True for a theme that this app can't run. */
export function blockPick(id: string): boolean {
  const store = window.LmrThemeEngine!;
  if (!store.itemNeedUpdate(store.itemOf(id))) return false;
  const facts = { id, st: store.cardState(id), disk: flag(store.nativeDisk()), upd: 1 };
  probe('player-skin.preview', { reason: 'need-update', ...facts, via: 'click', key: id });
  return true;
}

export function createDurableThumbs() {
  /** The cache releases an address when it is asked for the same picture again, so each is asked for once. */
  const addresses = new Map<string, Promise<string>>();

  async function bind(picture: HTMLImageElement): Promise<void> {
    const key = picture.dataset['lmrThumbKey']!;
    const name = `${key} ${picture.src}`;
    // The promise is stored, not the address, so pictures bound at the same moment share one
    // request.
    if (!addresses.has(name))
      addresses.set(name, window.LmrDurableCache!.getObjectUrl(picture.src, { stableKey: key }));
    try {
      picture.src = await addresses.get(name)!;
    } catch {
      // Forgets the failed request, so that a later binding can ask again; until then the picture
      // keeps the address it had.
      addresses.delete(name);
      probe('player-skin.thumb', { reason: 'durable-fail', key });
    }
  }

  return (root: Element): void => {
    for (const picture of root.querySelectorAll<HTMLImageElement>('img[data-lmr-thumb-key]'))
      void bind(picture);
  };
}

export function reportHearth(list: Element): void {
  const store = window.LmrThemeEngine;
  // Counts a card only inside an element with data-mode-block. The section of newestBlock is
  // marked data-store-block, so a card there doesn't count by that mark.
  const [fireplace, pond] = ['fireplace', 'pond'].map(id =>
    flag(list.querySelector(`[data-mode-block] [data-store-id="${id}"]`)),
  );
  // Logged beside the cards found, to tell a theme that the catalogue lacks from one that it has
  // but the list doesn't show.
  const cats = { fireCat: store?.itemOf('fireplace')?.cat ?? '', pondCat: store?.itemOf('pond')?.cat ?? '' };
  const facts = { fireplace, pond, ...cats, catVer: store?.catalog()?.version ?? 0, catN: allItems().length };
  probe('mode-sheet.list', {
    reason: fireplace && pond ? 'hearth-ok' : 'hearth-miss',
    ...facts,
    key: 'hearth',
  });
}
