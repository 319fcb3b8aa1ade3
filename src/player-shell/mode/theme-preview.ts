/** Shows a style on the whole screen before the user takes it, and fetches what it needs. */
import { clamp } from '../../kernel/clamp';
import { neededElement } from '../../kernel/element';
import { html } from '../../kernel/html';
import { isNativeApp } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { runChecks } from '../../kernel/self-check';
import { toast } from '../../kernel/toast';
import { PREVIEW_CHECKS } from './mode-checks';
import type { PlayerModeController } from './mode-controller';
import { WAVE_FONT } from './mode-spec';
import { createCarousel } from './preview-carousel';

/**
 * Runs the full-screen page where styles slide past in a carousel above a single button. Opening
 * it fills the carousel, and showEntry then paints name, text and button for the entry in view. A
 * press either downloads what the style lacks, after which another press is needed, or puts the
 * style on and closes the sheet. Two maps tie this together: the running downloads, which outlast
 * a reopening of the page, and the finished ones, which each opening forgets.
 */
export interface PreviewEntry {
  id: string;
  name: string;
  desc: string;
  picture: string;
  /** For a picture that is to be kept on the phone. */
  thumbKey?: string;
}

export interface ThemePreview {
  open(id: string, entries: PreviewEntry[]): void;
}

const PREVIEW_KEY = 'player-mode-preview';
/**
 * Painted as 4% as soon as a download starts, so the press shows an effect before any progress is
 * told.
 */
const FIRST_SHARE = 0.04;
/** A look that is up doesn't stay covered for its background. */
const BACKGROUND_PATIENCE_MS = 1000;
const LABELS = {
  idle: '立即使用',
  progress: '下载中',
  ready: '已下载，立即使用',
  done: '使用中，去看看',
};

type UseState = keyof typeof LABELS;

const engine = () => window.LmrThemeEngine;
const report = (reason: string, facts: Record<string, string | number> = {}) =>
  probe('player-skin.preview', { reason, key: reason, ...facts });

/**
 * False lets a press put the style on at once. That is the answer without an engine, for an id
 * that isn't the store's, and outside the app for a pack that the engine can run from the web.
 */
function needsDownload(id: string): boolean {
  const store = engine();
  if (!store) return false;
  if (id === 'wave') return ['idle', 'downloading'].includes(store.fontState(WAVE_FONT));
  if (!store.isStoreId(id) || (!isNativeApp() && store.canWebRemote(id))) return false;
  // The state ready-need-shell is settled by trying: apply(id) really runs here, and only its
  // refusal calls for a download.
  const state = store.cardState(id);
  // Without a disk a pack's files are gone after a restart, though its card is still known.
  return state === 'ready-need-shell'
    ? !store.apply(id)
    : ['idle', 'downloading', 'need-shell'].includes(state);
}

export function createThemePreview(
  modes: PlayerModeController,
  closeSheet: () => void,
  bindDurableThumbs: (root: Element) => void,
  onGone: () => void,
): ThemePreview {
  const page = neededElement('full-player-mode-preview');
  const name = neededElement('full-player-mode-preview-name');
  const desc = neededElement('full-player-mode-preview-desc');
  const useButton = neededElement('full-player-mode-preview-use');
  const useFill = useButton.querySelector<HTMLElement>('.full-player-mode-preview__use-fill')!;
  const useLabel = useButton.querySelector('.full-player-mode-preview__use-label')!;
  const viewport = neededElement('full-player-mode-preview-viewport');
  // showEntry reads `carousel` and `entries`, which don't exist until this line is done, so
  // createCarousel must not call it while it is being built.
  const carousel = createCarousel(viewport, neededElement('full-player-mode-preview-rail'), showEntry);

  let entries: PreviewEntry[] = [];
  /** With the share that has come. */
  const downloading = new Map<string, number>();
  /** What the next press puts on, and whether all of it has come: a style does without its font, too. */
  const downloaded = new Map<string, boolean>();

  const shownId = () => entries[carousel.index()]?.id ?? '';

  // Without a share the bar is full for `done` and empty for the rest. A share of 0.456 gives 46%.
  function paintUse(id: string, state: UseState, share = Number(state === 'done')): void {
    // A download goes on while the user slides to another style, and its progress must not paint
    // that one's button.
    if (id !== shownId()) return;
    useLabel.textContent = LABELS[state];
    useFill.style.width = `${Math.round(clamp(share, 0, 1) * 100)}%`;
    useButton.classList.toggle('is-progress', state === 'progress');
    useButton.classList.toggle('is-done', state === 'done');
  }

  function showEntry(): void {
    const entry = entries[carousel.index()]!;
    name.textContent = entry.name;
    desc.textContent = entry.desc;
    useButton.dataset['previewUse'] = entry.id;
    // The order matters: a running download comes before the style in use, and that before a
    // finished download. A font that failed is stored as false and so reads as idle.
    if (downloading.has(entry.id)) paintUse(entry.id, 'progress', downloading.get(entry.id));
    else if (entry.id === modes.getModeId()) paintUse(entry.id, 'done');
    else paintUse(entry.id, downloaded.get(entry.id) ? 'ready' : 'idle');
  }

  async function download(id: string): Promise<void> {
    const store = engine()!;
    const options = {
      onProgress(share: number) {
        downloading.set(id, share);
        paintUse(id, 'progress', share);
      },
    };
    // Also enters the id in `downloading` before the first wait, which makes `use` ignore further
    // presses.
    options.onProgress(FIRST_SHARE);
    const isFont = id === 'wave';
    let hasAll = false;
    let outcome = 'pack-throw';
    try {
      hasAll = await (isFont ? store.ensureFont(WAVE_FONT, options) : store.ensurePack(id, options));
      // A pack that didn't come is a failure, but the wave style counts as ready without its font:
      // the toast appears, yet the next press applies it. If the call throws, `pack-throw` stands.
      outcome = hasAll || isFont ? 'ready-stay' : 'pack-fail';
    } catch {}
    // Has to go before showEntry, which would otherwise paint the progress again.
    downloading.delete(id);
    if (outcome === 'ready-stay') downloaded.set(id, hasAll);
    if (!hasAll) toast('下载失败，请重试');
    showEntry();
    report(outcome, { id });
  }

  async function apply(id: string): Promise<void> {
    let isClosed = false;
    const patience = setTimeout(() => {
      // After a second the sheet closes if the look is already up, even though setMode is still
      // waiting. If it isn't up yet, the sheet stays until setMode has ended.
      isClosed = modes.getModeId() === id;
      if (isClosed) closeSheet();
    }, BACKGROUND_PATIENCE_MS);
    try {
      // Both are asked, since another look may have been chosen during the wait.
      const isUp = (await modes.setMode(id, false, true)) && modes.getModeId() === id;
      const outcome = { want: id, live: modes.getModeId() };
      probe('mode-sheet.pick', { reason: isUp ? 'picked' : 'no-switch', ...outcome, key: id });
      if (isUp) await window.LumoraNativeApp?.reportModeSurface(id);
      else report('no-switch', outcome);
    } catch {
      report('switch-throw', { want: id });
    }
    clearTimeout(patience);
    // Reached after a failure too, because the catch above swallows it; the flag prevents a second
    // closing.
    if (!isClosed) closeSheet();
  }

  function use(): void {
    const id = shownId();
    if (downloading.has(id)) return;
    // Asks whether there is an entry, not whether it is true: false means the wave style without
    // its font, which is to be applied and not fetched again.
    if (!downloaded.has(id) && needsDownload(id)) void download(id);
    else void apply(id);
  }

  neededElement('full-player-mode-preview-back').addEventListener('click', () =>
    window.LmrLayers!.close(PREVIEW_KEY),
  );
  useButton.addEventListener('click', use);

  return {
    open(id, choice) {
      entries = choice;
      downloaded.clear();
      const slides = entries.map(
        ({ id: entryId, picture, thumbKey }) => html`
          <div class="full-player-mode-preview__slide" data-preview-id="${entryId}">
            <div class="full-player-mode-preview__art">
              ${picture && html`<img class="full-player-mode-preview__art-img" src="${picture}" ${thumbKey && html`data-lmr-thumb-key="${thumbKey}"`} width="3" height="4" alt="" draggable="false">`}
            </div>
          </div>`,
      );
      carousel.show(
        slides,
        Math.max(
          0,
          entries.findIndex(entry => entry.id === id),
        ),
      );
      showEntry();
      bindDurableThumbs(page);
      // A download that the engine already has running is taken up here, so that the button
      // follows it. Those that this page follows already are passed over.
      for (const { id: entryId } of entries) {
        if (!downloading.has(entryId) && engine()?.cardState(entryId) === 'downloading')
          void download(entryId);
      }
      // The card may have been painted anew: its focus comes back last.
      const hide = () => queueMicrotask(onGone);
      window.LmrLayers!.open({ key: PREVIEW_KEY, kind: 'page', element: page, hide });
      void runChecks(PREVIEW_CHECKS, { page, id }, () => !page.hidden);
    },
  };
}
