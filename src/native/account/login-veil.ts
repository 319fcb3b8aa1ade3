/** The veil over the app while a sign-in runs. Without its scripts the sign-in goes on uncovered. */
import { loadIslandHost } from '../../kernel/open-island';

const VEIL = { key: 'lmr-view-login-pass', script: 'login-pass-host', host: 'LmrLoginPass' };

export interface LoginVeil {
  /** Loads the veil's script, so that it is there when it is wanted. */
  preload(): void;
  show(): void;
  hide(): void;
}

export function createLoginVeil(): LoginVeil {
  let wanted = false;
  const loaded = () => loadIslandHost(VEIL).catch(() => false);
  return {
    preload: () => void loaded(),
    show() {
      wanted = true;
      void loaded().then(there => there && wanted && window.LmrLoginPass?.show());
    },
    hide() {
      wanted = false;
      window.LmrLoginPass?.hide();
    },
  };
}
