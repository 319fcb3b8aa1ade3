/** The host of the moving backgrounds, which run on their own below the page. */

import { type BackgroundRunner, mountIn } from './background-runner';
import { clearBlackInk } from './lyric-chrome';
import type { ModeContext, PlayerVisualMode } from './mode-spec';
import { syncPanelShellFlags } from './shell-modes';

/** "parked" while the page is closed: the background runs on, unseen. */
export type ImmersiveState = 'off' | 'on' | 'parked';

/**
 * The state changes inside enter, park and leave alone. run leaves it untouched, so starting a
 * background doesn't mark the shell as on.
 */
export interface ImmersiveShell {
  readonly state: ImmersiveState;
  enter(): void;
  run(id: string, stillWanted: () => boolean): Promise<boolean>;
  park(): void;
  leave(mode: PlayerVisualMode | undefined): Promise<void>;
}

const PANEL_CLASSES = ['is-immersive-plugins-active', 'is-immersive-local', 'is-bg-immersive'];
const BACKGROUND = 'data-background-mode';

const runner = () => window.LmrPlayerWebDoor!.part<BackgroundRunner>('web.runner');

/**
 * Removes the marks without looking which of them are there, since taking off an absent class or
 * attribute does nothing. It can therefore also run on a page that had no immersive look.
 */
export function clearImmersiveFlags(panel: HTMLElement): void {
  const { body } = document;
  body.classList.remove('lmr-immersive-active');
  body.style.removeProperty('background-color');
  for (const element of [body, panel]) element.removeAttribute(BACKGROUND);
  panel.classList.remove(...PANEL_CLASSES);
  syncPanelShellFlags(panel, '');
  clearBlackInk(panel);
}

export function createImmersiveShell(context: () => ModeContext): ImmersiveShell {
  const { panel, els } = context();
  const host = els.immersiveHost;
  let state: ImmersiveState = 'off';

  // A parked host isn't hidden, so its background stays in the page. It does get aria-hidden
  // "true", as nobody can see it then.
  function showHost(how: { hidden: boolean; parked: boolean }): void {
    host.hidden = how.hidden;
    host.classList.toggle('is-parked', how.parked);
    host.setAttribute('aria-hidden', String(how.hidden || how.parked));
  }

  return {
    // A getter, so that callers read the present state and not a copy from when the shell was
    // made.
    get state() {
      return state;
    },
    enter() {
      state = 'on';
      showHost({ hidden: false, parked: false });
      mountIn(host);
    },
    async run(id, stillWanted) {
      // Without a registered runner the optional call yields undefined, which counts as "not
      // shown".
      return (await runner()?.switchBackground(id, { host, stillWanted })) ?? false;
    },
    park() {
      state = 'parked';
      showHost({ hidden: false, parked: true });
      document.body.removeAttribute(BACKGROUND);
      // The app behind has light pages of its own.
      document.body.classList.remove('lmr-immersive-active');
      window.LmrImmersiveChrome?.stop();
      void window.LumoraNativeApp?.setNativeGlBg(false, 'off');
    },
    async leave(mode) {
      // The backgrounds end before their mode is deactivated and the host is unmounted. A rejected
      // stop is swallowed, because the cleaning below has to happen anyway. Until the last line
      // the state still reads as before.
      await runner()
        ?.leaveBackgrounds()
        .catch(() => {});
      if (mode?.immersive) mode.deactivate?.(context());
      showHost({ hidden: true, parked: false });
      mountIn(null);
      clearImmersiveFlags(panel);
      window.LmrImmersiveChrome?.stop();
      state = 'off';
    },
  };
}
