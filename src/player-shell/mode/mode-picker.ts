/** The page on which the user chooses how the player looks. */

import { resolveAsset } from '../../kernel/assets/asset-base';
import { html, type Markup, paint } from '../../kernel/html';
import { probe } from '../../kernel/probe';
import { runChecks } from '../../kernel/self-check';
import { clearPlayer } from '../sheets/over-player';
import { PICKER_CHECKS } from './mode-checks';
import type { ModeSheetOptions } from './mode-sheet';
import { LOOKS, nativeModeSpec, type PlayerVisualMode } from './mode-spec';
import { createThemePreview } from './theme-preview';
import {
  blockPick,
  createDurableThumbs,
  newestBlock,
  reportHearth,
  storeCard,
  storeItemsOf,
  thumbKey,
} from './themes/store-cards';

/** What only the app has stands last. */
const onShelf = (shelf: string) =>
  LOOKS.filter(look => look.shelf === shelf)
    .sort((a, b) => Number(a.appOnly ?? false) - Number(b.appOnly ?? false))
    .map(({ id }) => id);
/**
 * Cards of modes and of store themes carry their id in different attributes, and both kinds can be
 * picked.
 */
const CARD = '[data-mode], [data-store-id]';
/**
 * Only ids whose picture has another file name stand here. "wave" leads to shuimo.png, while
 * "cloud" falls back to cloud.png.
 */
const PICTURES: Record<string, string> = { wave: 'shuimo' };

const pictureOf = (id: string) => resolveAsset(`/images/skin-thumbs/${PICTURES[id] ?? id}.png`);

const idOf = (card?: HTMLElement | null) => card?.dataset['mode'] ?? card?.dataset['storeId'];

function featuresOf(id: string): Markup | null {
  const { hasEffect, hasAudio } = nativeModeSpec(id).extras;
  // Null paints nothing, so a look without extras doesn't get an empty row.
  if (!hasEffect && !hasAudio) return null;
  return html`
    <span class="full-player-mode-option__feats">
      ${hasEffect && html`<i class="lmr-i lmr-i-star" aria-hidden="true"></i>`}
      ${hasAudio && html`<i class="lmr-i lmr-i-volume" aria-hidden="true"></i>`}
    </span>`;
}

function cardOf({ id, label, desc, available }: PlayerVisualMode, isOn: boolean): Markup {
  // Each mark brings its own leading space, as it is appended directly to the last class name.
  const marks = `${isOn ? ' is-active' : ''}${available ? '' : ' is-disabled'}`;
  return html`
    <button class="full-player-mode-card full-player-mode-option full-player-mode-option--${id}${marks}"
      type="button" data-mode="${id}" ${available ? null : html`disabled`}>
      <span class="full-player-mode-card__thumb">
        <img src="${pictureOf(id)}" width="3" height="4" alt="" draggable="false">
        ${isOn && html`<span class="full-player-mode-card__marks"><span class="full-player-mode-card__using">使用中</span></span>`}
        ${featuresOf(id)}
      </span>
      <span class="full-player-mode-card__name">${label}</span>
      <span class="full-player-mode-card__desc">${desc}</span>
    </button>`;
}

export function createModePicker(layer: string, options: ModeSheetOptions, hide: () => void) {
  const { registry, fabEl, sheetEl, overlayEl, listEl, closeBtn } = options;
  // The tabs in the markup decide which categories exist, how they are called and in what order
  // their blocks stand.
  const tabs = [...sheetEl.querySelectorAll<HTMLElement>('[data-mode-cat]')];
  const categories = tabs.map(tab => ({ id: tab.dataset['modeCat']!, label: tab.textContent }));
  const bindDurableThumbs = createDurableThumbs();
  const preview = createThemePreview(registry, hide, bindDurableThumbs, onPreviewGone);
  /** The card that was tapped last. */
  let pickedId = '';

  /** The modes by category, in the order of their cards. A category whose modes didn't load isn't shown. */
  function shelves() {
    // Shelves are laid out by the fixed order of the looks; this map only tells which of them are
    // really listed. An id that isn't in it drops out.
    const listed = new Map(registry.listModes().map(mode => [mode.id, mode]));
    return categories
      .map(({ id, label }) => ({
        id,
        label,
        modes: onShelf(id).flatMap(mode => listed.get(mode) ?? []),
        themes: storeItemsOf(id),
      }))
      .filter(({ modes, themes }) => modes.length + themes.length > 0);
  }

  function markTab(category: string): void {
    for (const tab of tabs) tab.classList.toggle('is-active', tab.dataset['modeCat'] === category);
  }

  function renderList(): void {
    const current = registry.getModeId();
    const shown = shelves();
    const blocks = shown.map(
      ({ id, label, modes, themes }) => html`
        <section class="full-player-mode-block" data-mode-block="${id}">
          <p class="full-player-mode-sheet__section">${label}</p>
          <div class="full-player-mode-block__grid">${modes.map(mode => cardOf(mode, mode.id === current))}${themes.map(item => storeCard(item, current))}</div>
        </section>`,
    );
    paint(listEl, html`${newestBlock(current)}${blocks}`);
    // Comes after the painting, since it works on the pictures that have just been put into the
    // list.
    bindDurableThumbs(listEl);
    for (const tab of tabs) {
      const cat = tab.dataset['modeCat']!;
      // A tab without a block would scroll to nothing, so it is hidden and the gap is reported.
      tab.hidden = !shown.some(({ id }) => id === cat);
      if (tab.hidden) probe('mode-sheet.list', { reason: 'cat-empty', cat, key: `cat-empty-${cat}` });
    }
  }

  /** A download paints the cards anew, so the focus finds its card by the id. */
  function focusCard(id: string): void {
    // If an id has several cards, the last is taken. It stands in a category block, as the newest
    // block is painted above them. Without a card the sheet gets the focus, so that it isn't lost
    // from the page.
    const cards = [...listEl.querySelectorAll<HTMLElement>(CARD)].filter(card => idOf(card) === id);
    (cards.at(-1) ?? sheetEl).focus({ preventScroll: true });
  }

  function onPreviewGone(): void {
    // The focus is moved only while the sheet is still open and nothing in the list has it
    // already. After a look was taken the sheet may be closed too, and then nothing is to be done.
    const isOnCard = listEl.contains(document.activeElement);
    if (!sheetEl.hidden && !isOnCard) focusCard(pickedId);
  }

  function openPreview(id: string): void {
    pickedId = id;
    // All categories in one row, in the order of their cards, so turning the pictures passes from
    // one category into the next. Modes that aren't available are skipped, as they can't be taken.
    const entries = shelves().flatMap(({ modes, themes }) => [
      ...modes
        .filter(({ available }) => available)
        .map(mode => ({ id: mode.id, name: mode.label, desc: mode.desc ?? '', picture: pictureOf(mode.id) })),
      ...themes.map(item => {
        const picture = window.LmrThemeEngine!.previewUrl(item);
        return { ...item, picture, thumbKey: thumbKey('preview', item.id, picture) };
      }),
    ]);
    preview.open(id, entries);
  }

  function show(): void {
    clearPlayer();
    // Matches the list, which is scrolled back to its top below.
    markTab('classic');
    renderList();
    // The overlay is switched by the layer's own callbacks, so it goes with the sheet whichever
    // way the layer is closed.
    window.LmrLayers!.open({
      key: layer,
      kind: 'page',
      element: sheetEl,
      show() {
        overlayEl.hidden = false;
      },
      hide() {
        overlayEl.hidden = true;
      },
    });
    // Has to follow the opening, because an element that isn't displayed can't be scrolled.
    listEl.scrollTop = 0;
    // Not waited for: the list is already in sight with what the store knows, and a changed
    // catalog repaints it through the listener below.
    void window.LmrThemeEngine?.refreshCatalog().then(() => reportHearth(listEl));
    void runChecks(
      PICKER_CHECKS,
      { sheet: sheetEl, key: fabEl, modes: registry.listModes() },
      () => !sheetEl.hidden,
    );
  }

  closeBtn.addEventListener('click', hide);
  overlayEl.addEventListener('click', hide);
  // One listener on the list serves all cards, including those that later paintings put in.
  listEl.addEventListener('click', ({ target }) => {
    const card = (target as Element).closest<HTMLElement>(CARD);
    const id = idOf(card);
    if (!card || !id) return;
    // Themes of the store are judged by blockPick, the page's own modes by their disabled
    // attribute.
    const isRefused = card.dataset['storeId'] ? blockPick(id) : card.matches(':disabled');
    if (!isRefused) openPreview(id);
  });
  window.LmrThemeEngine?.onChange(() => {
    // A closed sheet needs no painting, as show paints the list anyway.
    if (sheetEl.hidden) return;
    // Read before the painting, which can replace the focused card. The id survives and leads to
    // the new one.
    const focusedId = idOf(listEl.querySelector<HTMLElement>(':focus'));
    renderList();
    if (focusedId) focusCard(focusedId);
  });
  for (const tab of tabs) {
    tab.addEventListener('click', () => {
      const category = tab.dataset['modeCat']!;
      markTab(category);
      listEl.querySelector(`[data-mode-block="${category}"]`)?.scrollIntoView({ behavior: 'smooth' });
    });
  }

  return { show };
}
