/** Changes the looks of the player's page: one at a time, and the one asked for last wins. */

import { probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { messageOf } from '../../kernel/request/message-of';
import { within } from '../../kernel/request/within';
import { throwLater } from '../../kernel/throw-later';
import type { WorkTrack } from '../../kernel/work';
import type { PageElements } from '../full/page-elements';
import {
  isBuiltIn,
  isSheetHidden,
  LOOKS,
  type ModeView,
  migrateModeId,
  nameOfLook,
  type PlayerVisualMode,
  readStoredMode,
  WAVE_FONT,
  writeStoredMode,
} from './mode-spec';
import { contextOf, createSurfaces, isNative, type ModeState, type SurfaceOwner } from './mode-surface';
import { buildColorMode, buildImageMode, buildMinimalMode } from './shell-modes';

/**
 * Changes answer through promises, since they queue behind one another. The getters tell of the
 * look that is held, which may still be the old one while a change is under way.
 */
export interface PlayerModeController {
  getMode(): PlayerVisualMode;
  getModeId(): string;
  /** What the user can choose from, in order. */
  listModes(): PlayerVisualMode[];
  /** True when the mode has been put up. With `force` it is drawn anew, also where it is on already. */
  setMode(id: string, silent?: boolean, force?: boolean): Promise<boolean>;
  parkDivine(): Promise<unknown>;
  onTrack(track: WorkTrack | null): void;
  onTimeUpdate(seconds: number): void;
  applyView(view: ModeView): void;
  onOpen(): Promise<unknown>;
  onClose(): Promise<unknown>;
  surfaceOwner(): SurfaceOwner;
}

export interface ModeControllerOptions {
  elements: PageElements;
  /** A look has been put up: the layout goes on top of it. */
  onViewChange(): void;
  /**
   * Called after a change that is up and wasn't silent. It must not wait for a further change it
   * asks for itself: that one is queued behind the run which is waiting for this call.
   */
  onModeChanged(mode: PlayerVisualMode): unknown;
}

interface ImmersiveModes {
  buildAll(els: PageElements): PlayerVisualMode[];
}

interface ImmersiveBase {
  create(look: Record<'id' | 'label' | 'desc' | 'icon', string>, els: PageElements): PlayerVisualMode;
}

/** The page doesn't stay shut for a font. */
const FONT_PATIENCE_MS = 1000;

const engine = () => window.LmrThemeEngine;
const fetchWaveFont = async () => engine()?.ensureFont(WAVE_FONT);
const part = <T>(name: string) => window.LmrPlayerWebDoor!.part<T>(name);

const randomMode: PlayerVisualMode = {
  ...nameOfLook('random'),
  available: true,
  activate: context => window.LmrRandomWebFog?.activate(context),
  // Activated anew for each track rather than through a method of its own.
  onTrack: context => window.LmrRandomWebFog?.activate(context),
  deactivate: () => window.LmrRandomWebFog?.deactivate(),
};

/** The mode to show for a wanted one: some belong to the app alone. */
function offered(id: string): string {
  // Example: a hidden "minimal" is reported and becomes "color", while other ids pass unchanged.
  if (!isSheetHidden(id)) return id;
  probe('mode-sheet.pick', { reason: 'web-hide-minimal', from: 'minimal', key: 'web-hide-minimal' });
  return 'color';
}

export function createModeController(options: ModeControllerOptions): PlayerModeController {
  const { elements: els, onViewChange, onModeChanged } = options;
  const built = [buildColorMode(), buildMinimalMode(), buildImageMode(), randomMode];
  const immersive = part<ImmersiveModes>('web.immersiveModes')?.buildAll(els) ?? [];
  // Keyed by id, so an immersive mode with the id of a built one would replace it.
  const modes = new Map([...built, ...immersive].map(mode => [mode.id, mode]));

  const stored = readStoredMode();
  const first = offered(stored);
  // The replacement is stored as well, so that the next start doesn't meet the hidden look again.
  if (first !== stored) writeStoredMode(first);
  // Where the stored look can't be shown yet, "color" is held while the stored id stays the
  // desired one.
  const isReady = Boolean(modes.get(first)?.available);
  const state: ModeState = {
    els,
    modes,
    heldId: isReady ? first : 'color',
    desiredId: first,
    track: null,
    nativeRefused: false,
  };
  const surfaces = createSurfaces(state, onViewChange);
  const calls = createLatest();
  /** A stored theme that isn't on the phone yet. */
  let pendingTheme = !isReady && engine()?.isStoreId(first) ? first : '';
  /** All changes, one after another; and the one that is under way. */
  let queue: Promise<unknown> = Promise.resolve();
  let running: Promise<boolean> | null = null;
  let isForced = false;

  const present = () => modes.get(state.heldId) ?? modes.get('color')!;
  const isDrawnNatively = () => isNative(surfaces.ownerOf(state.heldId));

  // Notes the wish and makes sure that a run is under way to fulfil it. Callers during a run share
  // its promise, so they all learn how the last wish ended, not their own.
  function change(wanted: string, silent: boolean, force: boolean): Promise<boolean> {
    const id = offered(wanted);
    // Checked before the wish is noted, so an unavailable mode doesn't disturb a change that is
    // under way.
    if (!modes.get(id)?.available) return Promise.resolve(false);
    state.desiredId = id;
    isForced = force;
    if (!running) {
      // Chained to the queue, so it also waits for a closing that was asked for earlier. run
      // catches its own errors, and a failed change therefore doesn't block those after it.
      running = queue.then(() => run(silent));
      queue = running;
    }
    return running;
  }

  async function run(silent: boolean): Promise<boolean> {
    let target: string;
    let isUp: boolean;
    try {
      // Goes round again when another look was asked for during the wait. If "wave" comes while
      // "cloud" is being put up, the second round does "wave", and only that one is told of.
      do {
        target = state.desiredId;
        const isNew = isForced || target !== state.heldId;
        isUp = await (isNew ? surfaces.change(target) : surfaces.renew());
      } while (state.desiredId !== target);
      // Cleared in the same breath as the loop ends. A request made from now on starts a run of
      // its own; if it joined this one, nobody would look at it any more.
      running = null;
      if (isUp && !silent) await onModeChanged(modes.get(target)!);
      return isUp;
    } catch (error) {
      running = null;
      const err = messageOf(error);
      const want = state.desiredId;
      probe('mode-sheet.surface', { reason: 'switch-throw', want, err, key: `switch-throw:${want}` });
      return false;
    }
  }

  /** Gets a theme of the store ready, and makes a mode of it. */
  async function prepareTheme(id: string): Promise<boolean> {
    // The files come first, then the store applies the theme, and only then is a mode made, so a
    // failure on the way leaves no half-ready mode in the map.
    const store = engine();
    if (!store) return false;
    const has = store.canWebRemote(id) ? await store.ensureWebTheme(id) : await store.ensurePack(id);
    if (!has || !(await store.apply(id))) return false;
    // A theme used before keeps its mode, but its files and its applying were gone through again
    // above.
    if (modes.has(id)) return true;
    const item = store.itemOf(id);
    const base = part<ImmersiveBase>('web.immersiveBase');
    if (!item || !base) return false;
    modes.set(id, base.create({ id, label: item.name || id, desc: item.desc ?? '', icon: '〰️' }, els));
    return true;
  }

  async function setMode(id: string, silent = false, force = false): Promise<boolean> {
    const wanted = migrateModeId(id);
    const isNewest = calls.begin();
    // Any new request ends the wait for the stored theme, which would otherwise push aside the
    // newer choice once it was ready.
    pendingTheme = '';
    // A missing font doesn't stop the look, so a failed download is ignored.
    if (wanted === 'wave') await fetchWaveFont().catch(() => {});
    else if (!isBuiltIn(wanted) && !(await prepareTheme(wanted))) return false;
    // A slow download doesn't undo what the user has picked meanwhile.
    return isNewest() && change(wanted, silent, force);
  }

  // Runs at every change of the store. setMode empties pendingTheme before it waits for anything,
  // so further notices during the download don't start the same theme again.
  function followStore(store: NonNullable<typeof window.LmrThemeEngine>): void {
    if (pendingTheme && store.cardState(pendingTheme).startsWith('ready')) {
      void setMode(pendingTheme, true, true);
    }
    // A held theme that the store no longer knows can't stay, so the plain colour takes its place.
    const isGone = !isBuiltIn(state.heldId) && !store.itemOf(state.heldId);
    if (isGone) void setMode('color', true, true);
  }

  const store = engine();
  if (store) {
    // Called once by hand, as the theme may be ready already and no notice would come for it.
    followStore(store);
    store.onChange(() => followStore(store));
  }

  return {
    getMode: present,
    getModeId: () => state.heldId,
    listModes() {
      // The looks come first in their fixed order, then the themes as they were added. The set
      // drops duplicates, and an id without a loaded mode falls out in flatMap.
      const ids = new Set([...LOOKS.map(look => look.id), ...modes.keys()]);
      return [...ids].filter(id => id !== 'random' && !isSheetHidden(id)).flatMap(id => modes.get(id) ?? []);
    },
    setMode,
    parkDivine: surfaces.leaveImmersive,
    onTrack(track) {
      // Kept even while the phone draws, so that the page has the right track when it takes over.
      state.track = track;
      if (!isDrawnNatively()) present().onTrack?.(contextOf(state));
    },
    onTimeUpdate(currentTime) {
      present().onTimeUpdate?.({ els, body: document.body, doc: document, currentTime });
    },
    applyView(view) {
      if (isDrawnNatively()) {
        // The phone shows the cover and title itself, so the page's own stages would be doubles.
        for (const stage of [els.vinylStage, els.coverArtStage, els.colorTitleStage]) stage.hidden = true;
      } else present().applyView?.({ els, body: document.body, ...view });
    },
    async onOpen() {
      // Each opening gives the phone a new chance, even if it refused during the last one.
      state.nativeRefused = false;
      state.track = window.LmrPlayerCore!.getCore().getState().track ?? state.track;
      if (state.heldId === 'wave') {
        await within(FONT_PATIENCE_MS, fetchWaveFont()).catch(() => {});
      }
      // A change still under way counts as the choice, otherwise opening would bring the old look
      // back over it.
      const id = running ? state.desiredId : state.heldId;
      // Drawn by force only when the held look is also the desired one and isn't up. A look that
      // is already up is renewed instead.
      const isUp = state.desiredId === state.heldId && surfaces.isUp();
      return change(modes.get(id)?.available ? id : 'color', true, !isUp);
    },
    onClose() {
      // Queued behind the running change, so the page isn't put to rest in the middle of it. The
      // error is caught, because a rejected queue would keep later changes from starting.
      queue = queue.then(surfaces.rest).catch(throwLater);
      return queue;
    },
    surfaceOwner: () => surfaces.ownerOf(state.heldId),
  };
}
