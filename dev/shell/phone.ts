import type { NativeEvents } from '../../src/kernel/native-bridge';
import { Engine } from './engine/engine';

/** What the phone knows and shows, apart from the page. */
export interface PhoneState {
  online: boolean;
  /** The screen is dark: the page's timers stand still. */
  asleep: boolean;
  /** The page is suspended as a whole: it hears nothing either. */
  suspended: boolean;
  splash: boolean;
  splashFadeMs: number;
  /** The page is drawn under the status bar. */
  overlay: boolean;
  lightIcons: boolean;
  notifications: boolean;
  /** The shell draws the player itself. Counts from the next start of the app. */
  playerScreen: boolean;
  /** What the user reads outside the app: an opened address, a left app. */
  outside: string;
  /** The app has ended: it doesn't wait behind what is outside. */
  exited: boolean;
}

export interface Listener {
  tell(plugin: string, event: string, payload: unknown): void;
}

export const INSETS = { top: 38, bottom: 16, ime: 0 };

/**
 * The stand-in of the phone itself. It outlives the pages that run on it, so the engine keeps
 * sounding while the app starts anew. On the phone page it lives in the outer window.
 */
export class Phone {
  readonly state: PhoneState = {
    online: true,
    asleep: false,
    suspended: false,
    splash: false,
    splashFadeMs: 0,
    overlay: false,
    lightIcons: false,
    notifications: true,
    playerScreen: true,
    outside: '',
    exited: false,
  };
  readonly startedAt = Date.now();
  readonly engine: Engine;
  clipboard = '';
  /** The packages that the shell has downloaded. */
  readonly packages = new Set<string>();
  /** The page that runs at present. */
  page: Listener | null = null;
  private readonly watchers = new Set<() => void>();

  constructor(host: Window & typeof globalThis) {
    this.engine = new Engine(host, this);
  }

  change(changed: Partial<PhoneState>): void {
    Object.assign(this.state, changed);
    for (const watcher of [...this.watchers]) watcher();
  }

  watch(watcher: () => void): () => void {
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  }

  tell<Plugin extends keyof NativeEvents, Event extends keyof NativeEvents[Plugin] & string>(
    plugin: Plugin,
    event: Event,
    payload: NativeEvents[Plugin][Event],
  ): void {
    if (!this.state.suspended) this.page?.tell(plugin, event, payload);
  }

  /** Darkens the screen. A suspended page misses what the engine tells meanwhile. */
  sleep({ suspended = false } = {}): void {
    if (this.state.asleep) return;
    this.tell('Lifecycle', 'appStateChange', { isActive: false });
    this.tell('Lifecycle', 'pause', undefined);
    this.change({ asleep: true, suspended });
  }

  wake(): void {
    if (!this.state.asleep) return;
    this.change({ asleep: false, suspended: false });
    this.tell('Lifecycle', 'resume', undefined);
    this.tell('Lifecycle', 'appStateChange', { isActive: true });
  }

  /** Shows something else than the app, which goes on behind it. */
  leave(outside: string): void {
    if (!this.state.outside) {
      this.tell('Lifecycle', 'appStateChange', { isActive: false });
      this.tell('Lifecycle', 'pause', undefined);
    }
    this.change({ outside });
  }

  comeBack(): void {
    if (!this.state.outside) return;
    this.change({ outside: '' });
    this.tell('Lifecycle', 'resume', undefined);
    this.tell('Lifecycle', 'appStateChange', { isActive: true });
  }

  setOnline(online: boolean): void {
    if (online === this.state.online) return;
    this.change({ online });
    this.tell('Network', 'statusChange', networkStatus(online));
  }
}

export function networkStatus(online: boolean) {
  return { connected: online, connectionType: online ? 'wifi' : 'none' };
}
