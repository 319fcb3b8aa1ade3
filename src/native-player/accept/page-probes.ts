/** Probes of the page itself that belong to the hand-over between it and the phone's own player. */
import { flag, probe } from '../../kernel/probe';
import { find, playerPanel, styleOf } from '../screen/screen-reads';

declare global {
  interface Window {
    /** Hears that a sheet of the sleep timer has opened. */
    LmrNativePlaySleep?: { note(menu: HTMLElement): void };
  }
}

const HOST = '#full-immersive-host';

function note(menu: HTMLElement): void {
  if (menu.id !== 'sleep-timer-menu') return;
  const fogDisp = styleOf(HOST, 'display');
  // The quiet looks never had a moving background to lose.
  const isGone = fogDisp === 'none' && document.body.classList.contains('lmr-immersive-active');
  probe('native-play.sleep-sheet', {
    via: 'overlay',
    kind: 'sleep',
    key: 'sleep-open',
    reason: isGone ? 'fog-gone' : 'ok',
    sleepVis: flag(menu.classList.contains('is-open')),
    sleepDisp: menu.style.display,
    fogN: flag(find(HOST)),
    fogVis: styleOf(HOST, 'visibility'),
    fogDisp,
    javaGone: flag(fogDisp === 'none'),
  });
}

export function installPageProbes(): void {
  window.LmrNativePlaySleep = { note };
}

function stamp({ type: event }: Event): void {
  const tap = window.__lmrMiniExpandPending;
  const facts = {
    reason: 'pfprobe',
    event,
    pending: flag(tap),
    pendingReason: tap?.reason ?? 0,
    panel: flag(playerPanel()),
    panelHidden: flag(playerPanel()?.hidden),
    visibility: document.visibilityState,
    at: Date.now(),
  };
  // Writing the log must not delay the player that the tap opens.
  setTimeout(() => probe('pathfinder.expandfg.probe', facts), event === 'click' ? 600 : 0);
}

export function installExpandProbe(): void {
  document.addEventListener(
    'click',
    event => (event.target as Element).closest?.('#mini-meta') && stamp(event),
    true,
  );
  document.addEventListener('visibilitychange', stamp, true);
}
