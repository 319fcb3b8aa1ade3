/** Who draws a mode: the page itself, the moving backgrounds below it, or the phone's own player page. */
import { pause } from '../../kernel/pause';
import { playerPhases } from '../../kernel/player-phase';
import { probe } from '../../kernel/probe';
import type { WorkTrack } from '../../kernel/work';
import type { PageElements } from '../full/page-elements';
import { clearImmersiveFlags, createImmersiveShell } from './immersive-shell';
import {
  isImmersiveModeId,
  type ModeContext,
  nativeModeSpec,
  type PlayerVisualMode,
  writeStoredMode,
} from './mode-spec';
import { hideShellBackgrounds, syncPanelShellFlags } from './shell-modes';

/** "native-" and the kind of background, for the phone's own player page. */
export type SurfaceOwner = 'web-shell' | 'web-immersive' | `native-${string}`;

export interface ModeState {
  readonly els: PageElements;
  readonly modes: Map<string, PlayerVisualMode>;
  /** The mode that is put up, and the one that was asked for last. */
  heldId: string;
  desiredId: string;
  track: WorkTrack | null;
  /** The phone's player page didn't come up: until the next opening the page draws itself. */
  nativeRefused: boolean;
}

export interface Surfaces {
  ownerOf(id: string): SurfaceOwner;
  /** Puts the mode up in place of the present one. */
  change(id: string): Promise<boolean>;
  /** The present mode stays, but what draws it may have gone. */
  renew(): Promise<boolean>;
  /** The present mode is drawn, and needn't be drawn anew when the page opens. */
  isUp(): boolean;
  /** The page closes. */
  rest(): void;
  leaveImmersive(): Promise<void>;
}

const MODE_CLASS = 'lmr-mode-';

const app = () => window.LumoraNativeApp;
const isNativeScreenOpen = () => Boolean(app()?.isNativePlayerUiOpen());
/** A look that changes while the page leaves must not bring the phone's screen back. */
const isPlayerOpen = () => !['closed', 'leaving'].includes(playerPhases().page) || isNativeScreenOpen();

export const isNative = (owner: SurfaceOwner) => owner.startsWith('native-');

const report = (reason: string, facts: Record<string, string | number | boolean>) =>
  probe('mode-sheet.surface', { reason, ...facts });

/** A refused hand-over is looked into by what the screen showed. */
function bottomBarFacts() {
  const bar = document.getElementById('bottom-nav');
  const style = bar && getComputedStyle(bar);
  return {
    botN: Number(bar !== null),
    botVis: style?.visibility ?? '',
    botDisp: style?.display ?? '',
    botH: Math.round(bar?.getBoundingClientRect().height ?? 0),
  };
}

export const contextOf = ({ els, track }: ModeState): ModeContext => ({
  els,
  body: document.body,
  doc: document,
  track,
  panel: els.panel,
});

export function createSurfaces(state: ModeState, onViewChange: () => void): Surfaces {
  const { els, modes } = state;
  const { body } = document;
  const { panel } = els;
  const context = () => contextOf(state);
  const immersive = createImmersiveShell(context);
  const present = () => modes.get(state.heldId);

  function ownerOf(id: string): SurfaceOwner {
    const { nativeUi, bg } = nativeModeSpec(id);
    if (nativeUi && !state.nativeRefused && app()?.nativeOverlayCapable()) return `native-${bg}`;
    return isImmersiveModeId(id) ? 'web-immersive' : 'web-shell';
  }

  function nameOnBody(id: string): void {
    for (const known of modes.keys()) body.classList.toggle(MODE_CLASS + known, known === id);
  }

  function putUp(id: string): void {
    state.heldId = id;
    writeStoredMode(id);
    nameOnBody(id);
  }

  function takeDown(): void {
    present()?.deactivate?.(context());
    nameOnBody('');
    clearImmersiveFlags(panel);
  }

  async function leave(from: SurfaceOwner, to: SurfaceOwner, id: string): Promise<void> {
    if (from === to) {
      if (to === 'web-shell' && id !== state.heldId) takeDown();
      return;
    }
    if (from === 'web-immersive' || immersive.state !== 'off') await immersive.leave(present());
    else if (from === 'web-shell') takeDown();
    if (isNative(from) && !isNative(to) && isPlayerOpen()) await app()?.leaveNativeSurface();
  }

  async function enter(owner: SurfaceOwner, id: string, from: SurfaceOwner): Promise<boolean> {
    if (isNative(owner)) return enterNative(owner, id, from);
    putUp(id);
    // A closed page only keeps the choice: nothing is to sound or move under the app.
    if (!isPlayerOpen()) return true;
    const mode = modes.get(id)!;
    const isImmersive = owner === 'web-immersive';
    if (isImmersive && immersive.state !== 'on') immersive.enter();
    syncPanelShellFlags(panel, id);
    mode.activate?.(context());
    if (state.track && !mode.immersive) mode.onTrack?.(context());
    onViewChange();
    if (!isImmersive) return true;
    await pause(0);
    return immersive.run(id, () => state.heldId === id && state.desiredId === id && isPlayerOpen());
  }

  async function enterNative(owner: SurfaceOwner, id: string, from: SurfaceOwner): Promise<boolean> {
    putUp(id);
    syncPanelShellFlags(panel, id);
    onViewChange();
    const wasOpen = isNativeScreenOpen();
    if (await openNative(id, owner)) {
      parkPage();
      return true;
    }
    // Nor is it a refusal when the user has left meanwhile.
    if (!isPlayerOpen() || document.documentElement.classList.contains('lmr-native-sheet-out')) return false;
    const bodyOpen = Number(body.classList.contains('lmr-full-player-open'));
    const key = `${id}:native-enter`;
    report('native-enter', { want: id, owner, fromOwner: from, key, ...bottomBarFacts(), bodyOpen });
    // Without a work there is nothing to show, which is no refusal.
    if (!window.LmrPlayerCore!.getCore().getState().track) return false;
    state.nativeRefused = true;
    if (wasOpen) await app()?.leaveNativeSurface();
    return enter(ownerOf(id), id, owner);
  }

  async function openNative(id: string, owner: SurfaceOwner): Promise<boolean> {
    if (isPlayerOpen()) return (await app()?.enterNativeSurface(id)) ?? false;
    report('native-skip-closed', { want: id, owner, bodyOpen: 0, key: `${id}:skip-closed` });
    return false;
  }

  /** The phone's own page lies over this one. */
  function parkPage(): void {
    hideShellBackgrounds(els);
    if (!panel.classList.contains('lmr-native-sheet-host')) {
      panel.hidden = true;
      panel.classList.remove('is-expanded');
    }
    els.vinylStage.hidden = true;
    app()?.concealWebPlayerPage();
  }

  return {
    ownerOf,
    async change(id) {
      const from = state.heldId;
      const fromOwner = ownerOf(from);
      const owner = ownerOf(id);
      await leave(fromOwner, owner, id);
      if (!(await enter(owner, id, fromOwner))) return false;
      const { bg, extras } = nativeModeSpec(id);
      const toOwner = ownerOf(id);
      const facts = { want: id, from, fromOwner, toOwner, bg, hasAudio: extras.hasAudio };
      report('apply', { ...facts, key: `${id}:${toOwner}` });
      return true;
    },
    async renew() {
      const owner = ownerOf(state.heldId);
      const isThere = owner === 'web-shell' || (owner === 'web-immersive' && immersive.state === 'on');
      return isThere || enter(owner, state.heldId, owner);
    },
    isUp: () => immersive.state === 'on' || (isNative(ownerOf(state.heldId)) && isPlayerOpen()),
    rest() {
      if (immersive.state === 'on' || isImmersiveModeId(state.heldId)) immersive.park();
      else takeDown();
    },
    async leaveImmersive() {
      if (immersive.state === 'on' || isImmersiveModeId(state.heldId)) await immersive.leave(present());
    },
  };
}
