/** 自选: the page on which a member narrows random listening to authors, types, genres, books and collections. */
import { watchAccount } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { html, paint, toElement } from '../kernel/html';
import { listedPlugin, onNative } from '../kernel/native-bridge';
import { onPageEvent } from '../kernel/page-events';
import { createPager, type Pager } from '../kernel/pager';
import { flag, probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { NO_NETWORK } from '../kernel/request/request';
import { retryLine } from '../kernel/retry-line';
import { rowsOf, textOf } from '../kernel/text/ragged';
import { isAtEnd } from '../kernel/work';
import type { Leaving } from '../native/layers/layers';
import { itemsToShow } from './page-open';
import { ownsPlayer, playerCore, slots } from './play-slots';
import { fetchPool, poolTrouble, poolUrl } from './pool';
import { append, dropAhead } from './refill';
import { chooseTags, chosenSet, chosenTags, pickLabel, toggleTag } from './tag-list';
import { tell } from './visit';

/**
 * What the server sends is taken as unchecked: `chipOf` puts id, name and title through `textOf`,
 * and an item left without a value gets no chip.
 */
interface RankItem {
  id?: unknown;
  name?: unknown;
  title?: unknown;
  catalogKind?: unknown;
}

type Ranks = Record<string, RankItem[] | undefined>;

declare global {
  interface Window {
    LmrRandomPick?: {
      open(): void;
      /** The label of its key, on the page and on the phone's own player page. */
      paint(): void;
      /** "pick" while it is open. */
      sheetKind(): string;
    };
  }
}

/**
 * The order is that of the tabs and of the pages under them, and the pager's index counts along
 * it. `list` is both the field read from the answer of ranks.php and the mark of the page that
 * takes its chips; `prefix` starts the stored key.
 */
const GROUPS = [
  { title: '作者', list: 'authors', prefix: 'a:' },
  { title: '类型', list: 'types', prefix: 'r:' },
  { title: '体裁', list: 'genres', prefix: 'c:' },
  { title: '古籍', list: 'guji', prefix: 'g:' },
  { title: '合集', list: 'heji', prefix: 's:' },
];
const MOST_CHIPS = 50;
const NEW_QUEUE = 10;
const BACK_KEY = 'random-pick';
const OVERLAY = 'random-pick-overlay';

const overlayMarkup = () => html`
  <div id="${OVERLAY}" class="profile-overlay" role="dialog" aria-modal="true" aria-label="自选" hidden>
    <header class="lmr-head">
      <button id="random-pick-close" class="lmr-back" type="button" aria-label="返回">←</button>
      <h1 class="lmr-head__title">自选</h1>
      <button id="random-pick-clear" type="button">清空</button>
    </header>
    <div id="random-pick-tabs" class="mini-queue-tabs" role="tablist">${GROUPS.map(
      ({ title, list }) =>
        html`<button class="mini-queue-tab" type="button" role="tab" data-pick-tab="${list}">${title}</button>`,
    )}</div>
    <div id="random-pick-pager" class="mini-queue-pager">
      <div id="random-pick-track" class="mini-queue-track">${GROUPS.map(
        ({ list }) =>
          html`<div class="mini-queue-page" data-pick-page="${list}"><div class="random-pick-chips"></div></div>`,
      )}</div>
    </div>
  </div>`;

/**
 * Builds the key under which a tag is stored and sent. An author with the id "12" gives "a:12", a
 * type named "诗" gives "r:诗", and a collection gives "s:" and its id in whichever group it is
 * listed. Without a value there is no chip, as a bare prefix would name nothing.
 */
function chipOf(item: RankItem, prefix: string) {
  const name = textOf(item.name) || textOf(item.title);
  const isCollection = item.catalogKind === 'collection';
  // Types have no ids.
  const value = prefix === 'r:' && !isCollection ? name : textOf(item.id);
  const key = (isCollection ? 's:' : prefix) + value;
  return value
    ? html`<button class="random-pick-chip" type="button" data-key="${key}">${name || key}</button>`
    : '';
}

const report = (via: string, reason: string, facts: object = {}) =>
  probe('random.pick', { via, reason, tagsN: chosenTags().length, btnLabel: pickLabel(), ...facts });

/** The works for the chosen tags haven't come, and none of the old ones follow. */
const isOwed = () =>
  ownsPlayer() && !playerCore().queue[playerCore().index + 1] && poolTrouble() === NO_NETWORK;

/** The queue was drawn for other tags. Only where the new ones hold no works does it go on. */
async function replay(): Promise<void> {
  const core = playerCore();
  const { track } = core;
  const sameAccount = watchAccount();
  // Kept, not thrown away: if the new tags turn out to hold no works, these go back behind the
  // current one.
  const dropped = ownsPlayer() ? dropAhead(core) : [];
  const isWanted = core.wishes.watch();
  // Noted before the wait, to be compared after it. An answer for tags that have changed since is
  // dropped, and a new generation means that the slots were filled by someone else.
  const asked = { tags: chosenSet(), generation: slots().generation() };
  const reply = await fetchPool(poolUrl(NEW_QUEUE), 'random-pick');
  if (!sameAccount() || asked.tags !== chosenSet()) return;
  // Moved on with the player still ours, there is nothing left to do. Moved on without it, the
  // works are just laid into the slots further down, and nothing plays.
  const hasMovedOn = asked.generation !== slots().generation() || !(ownsPlayer() || isWanted());
  if (hasMovedOn && ownsPlayer()) return;
  const items = reply?.items ?? [];
  const { currentTime, duration } = core.getState();
  // A work that has run to its end doesn't count as paused, so the new works may start at once
  // instead of waiting behind it.
  const isPaused = !core.wantsPlaying() && !isAtEnd(currentTime, duration);
  // Who has skipped isn't interrupted, and what is paused stays silent: they come next.
  if (ownsPlayer() && (core.track !== track || isPaused) && append(core, items)) return;
  // Who has left meanwhile finds them at the next visit.
  slots().seed(items);
  if (hasMovedOn) return;
  if (items.length && itemsToShow().length) return void window.LmrContentApp!.playRandom();
  // An answer without works restores the old queue. With no answer at all the dropped works stay
  // out, so that after a network failure `isOwed` finds nothing next and closing the page asks
  // again, even with the same tags.
  if (ownsPlayer()) core.submitQueue([...core.queue, ...(reply ? dropped : [])], core.index, 'random');
  tell(poolTrouble());
}

export function installTagPicker(): void {
  const app = () => window.LumoraNativeApp!;
  const asking = createLatest();
  // Set by `build`, so `open` has to fetch or build the overlay before it calls `show` on this.
  let pager: Pager;
  let group = 0;
  // Compared in `hide`. As the set is sorted, a tag taken out and put back, or two chosen in
  // another order, counts as no change.
  let setAtOpening = '';
  let hearsPhone = false;

  const isOpen = () => document.getElementById(OVERLAY)?.hidden === false;

  function paintKey(): void {
    const label = pickLabel();
    const button = neededElement('full-btn-random-pick');
    button.textContent = label;
    button.setAttribute('aria-label', label);
    button.classList.toggle('is-on', chosenTags().length > 0);

    const screen = listedPlugin('LumoraPlayerUi');
    if (screen?.setActionChrome) screen.setActionChrome({ pickLabel: label }).catch(() => {});
    else if (app().isNativePlayerUiOpen()) report('js', 'no-btn', { pickV: 0 });
    // This runs after each change of the choice, but the phone's key must be listened to once, or
    // one tap would call `open` repeatedly. While the plugin isn't listed the flag stays down, and
    // a later painting tries again.
    if (hearsPhone || !screen) return;
    hearsPhone = true;
    onNative('LumoraPlayerUi', 'action', ({ kind }) => kind === 'randomPick' && open());
  }

  function paintChoice(): void {
    const chosen = chosenTags();
    // The marks are read from the stored choice, not from the chip that was tapped, so clearing
    // all and toggling one take the same path.
    for (const chip of neededElement(OVERLAY).querySelectorAll<HTMLElement>('[data-key]')) {
      const isOn = chosen.includes(chip.dataset['key']!);
      chip.classList.toggle('is-on', isOn);
      chip.setAttribute('aria-pressed', String(isOn));
    }
    paintKey();
  }

  function build(): HTMLElement {
    const overlay = toElement(overlayMarkup());
    document.body.append(overlay);
    // These are looked up by id, so the overlay must be in the document first.
    const [tabs, frame, track] = ['tabs', 'pager', 'track'].map(name => neededElement(`random-pick-${name}`));
    pager = createPager({ tabs: tabs!, pager: frame!, track: track! }, index => {
      group = index;
    });
    // One listener on the overlay also serves chips that are painted later. A tap beside the
    // buttons falls back to the overlay itself, whose id and data match no branch, so it merely
    // repaints.
    overlay.addEventListener('click', ({ target }) => {
      const { id, dataset } = (target as Element).closest('button') ?? overlay;
      if (id === 'random-pick-close') window.LmrLayers!.close(BACK_KEY);
      else if (id === 'random-pick-clear') chooseTags([]);
      else if (dataset['key']) toggleTag(dataset['key']);
      paintChoice();
    });
    return overlay;
  }

  async function loadChips(overlay: HTMLElement): Promise<void> {
    const isNewest = asking.begin();
    const ranks = await app()
      .fetchJson<Ranks>('api/discover/ranks.php')
      .catch(() => null);
    // Of two loads that overlap, by a retry or a quick reopening, just the later one may paint.
    if (!isNewest()) return;
    if (!isOpen()) report('js', 'ui-miss', { pickV: 0 });
    if (!ranks) {
      // The chips of the last opening still serve.
      if (overlay.querySelector('[data-key]')) return;
      // Each group gets its own line, since any of the pages may be in view. A retry loads all
      // groups, not one.
      for (const box of overlay.querySelectorAll('[data-pick-page] > *'))
        box.replaceChildren(retryLine(NO_NETWORK, () => loadChips(overlay)));
      return;
    }
    for (const { list, prefix } of GROUPS) {
      const items = rowsOf(ranks[list]).slice(0, MOST_CHIPS);
      const box = overlay.querySelector(`[data-pick-page="${list}"] > *`)!;
      paint(box, html`${items.map(item => chipOf(item, prefix))}`);
    }
    // New chips come without a mark, so the choice has to be painted over them.
    paintChoice();
  }

  function open(): void {
    if (isOpen()) return;
    report('click', 'ok');
    // Built once and then kept, which is why the chips of an earlier opening can stand in when the
    // ranks don't load.
    const overlay = document.getElementById(OVERLAY) ?? build();
    setAtOpening = chosenSet();
    overlay.classList.add('is-open');
    // `hide` goes along as the layer's own way out, so the back button in the header closes
    // through the layer and doesn't call it directly.
    window.LmrLayers!.open({ key: BACK_KEY, kind: 'page', element: overlay, ofAccount: true, hide });
    pager.show(group);
    paintChoice();
    // An overlay without width is open but not to be seen, and is reported as missing.
    const pickV = flag(overlay.offsetWidth);
    report('overlay', pickV ? 'ok' : 'ui-miss', { pickV, overlayClass: overlay.className });
    void loadChips(overlay);
  }

  function hide(how: Leaving): void {
    neededElement(OVERLAY).classList.remove('is-open');
    // The next account's tags are no change, and who has left the player wants no sound.
    if (how !== 'closed') return;
    if (setAtOpening === chosenSet() && !isOwed()) probe('random.pick', { reason: 'same' });
    else void replay();
  }

  window.LmrRandomPick = { open, paint: paintKey, sheetKind: () => (isOpen() ? 'pick' : '') };
  neededElement('full-btn-random-pick').addEventListener('click', open);
  onPageEvent('lmr-random-pick', open);
}
