import type { NativeEvents } from '../../src/kernel/native-bridge';
import { createBridge, Hearers, type PluginTable } from './bridge';
import type { Context } from './context';
import { darkenWith } from './dark-page';
import { openDataFolder } from './data-folder';
import { Faults } from './faults';
import { keepNatives } from './natives';
import { cutOffWith } from './offline-page';
import { Phone } from './phone';
import { boot } from './plugins/boot';
import { browser } from './plugins/browser';
import { clipboard } from './plugins/clipboard';
import { cookies } from './plugins/cookies';
import { crashLog } from './plugins/crash-log';
import { files } from './plugins/files';
import { followRead } from './plugins/follow-read';
import { glBg } from './plugins/gl-bg';
import { lifecycle } from './plugins/lifecycle';
import { network } from './plugins/network';
import { playback } from './plugins/playback';
import { playerUi } from './plugins/player-ui';
import { preferences } from './plugins/preferences';
import { skinZip } from './plugins/skin-zip';
import { splash } from './plugins/splash';
import { statusBar } from './plugins/status-bar';
import { vault } from './plugins/vault';
import { video } from './plugins/video';
import { wxLogin } from './plugins/wx-login';
import { PlayerScreen } from './screen/player-screen';
import { reachSoundHost } from './sound-host';

const PLUGINS = {
  Splash: splash,
  Preferences: preferences,
  Lifecycle: lifecycle,
  Files: files,
  Network: network,
  Cookies: cookies,
  Clipboard: clipboard,
  Browser: browser,
  Vault: vault,
  LumoraBoot: boot,
  LumoraCrashLog: crashLog,
  LumoraStatusBar: statusBar,
  LumoraFollowRead: followRead,
  LumoraPlayback: playback,
  LumoraPlayerUi: playerUi,
  LumoraGlBg: glBg,
  LmrSkinZip: skinZip,
  LmrWxLogin: wxLogin,
  LumoraVideo: video,
};

export const PLUGIN_NAMES = Object.keys(PLUGINS);

/** The hand on the phone, for the phone page and for tests: `window.__shell`. */
export interface Shell {
  phone: Phone;
  /** The phone's own player screen, where it has one. */
  screen?: PlayerScreen;
  /** Leaves plugins or single calls out: "LmrWxLogin", "LumoraPlayback.seekToTrack". */
  without(...names: string[]): void;
  /** Makes calls reject. */
  fail(name: string, message?: string): void;
  /** Makes calls never answer. */
  silence(...names: string[]): void;
  /** Undoes the three above. */
  mend(...names: string[]): void;
  /** Presses the hardware back button. */
  back(): void;
  tell: Context['tell'];
}

declare global {
  interface Window {
    __shell?: Shell;
    /** The phone that this window shows, on the phone page. */
    __phone?: Phone;
  }
}

function phoneAround(page: Window & typeof globalThis): Phone {
  try {
    if (page.parent !== page && page.parent.__phone) return page.parent.__phone;
  } catch {
    // A parent of another origin is none of ours.
  }
  return new Phone(page);
}

/**
 * Puts the native bridge on a page. It must run before the page's own first script.
 * Without styles for it the phone has no player screen of its own.
 */
export function installShell(page: Window & typeof globalThis = window, screenStyles = ''): Shell {
  const natives = keepNatives(page);
  const phone = phoneAround(page);
  const hearers = new Hearers(natives);
  const faults = new Faults(page.sessionStorage);
  const tell: Context['tell'] = (plugin, event, payload) => hearers.tell(plugin, event, payload);
  const context: Context = { phone, natives, tell };
  if (screenStyles && phone.state.playerScreen)
    context.screen = new PlayerScreen(context, page, screenStyles);
  const plugins = Object.entries(PLUGINS).map(([name, make]) => [name, make(context)]);

  page.LumoraBridge = createBridge(Object.fromEntries(plugins) as PluginTable, hearers, faults);
  darkenWith(page, phone);
  cutOffWith(page, phone);
  reachSoundHost(page);
  openDataFolder().catch(() => {});

  const running = { tell: tell as (plugin: string, event: string, payload: unknown) => void };
  phone.page = running;
  page.addEventListener('pagehide', () => {
    if (phone.page === running) phone.page = null;
  });

  const shell: Shell = {
    phone,
    screen: context.screen,
    tell,
    without: (...names) => faults.set(names, 'missing'),
    fail: (name, error = 'The stand-in was told to fail') => faults.set([name], { error }),
    silence: (...names) => faults.set(names, 'silent'),
    mend: (...names) => (names.length ? faults.set(names, undefined) : faults.clear()),
    back() {
      const canGoBack = canPageGoBack(page);
      if (hearers.has('Lifecycle', 'backButton')) {
        tell('Lifecycle', 'backButton', { canGoBack } satisfies NativeEvents['Lifecycle']['backButton']);
      } else if (canGoBack) page.history.back();
      else void page.LumoraBridge?.call?.('Lifecycle', 'exit', {});
    },
  };
  page.__shell = shell;
  return shell;
}

function canPageGoBack(page: Window): boolean {
  return (
    (page as Window & { navigation?: { canGoBack: boolean } }).navigation?.canGoBack ??
    page.history.length > 1
  );
}
