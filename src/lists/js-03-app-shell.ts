import { runList } from '../kernel/run-list';
import { installDeviceAccounts } from '../native/account/device-accounts';
import { installLegalPage } from '../native/account/legal-page';
import { installLoginEntry } from '../native/account/login-entry';
import { installServerSession } from '../native/account/server-session';
import { installSignIn } from '../native/account/sign-in';
import { followOtherTabs, installUserBootstrap } from '../native/account/user-bootstrap';
import { installModalFocusTrap } from '../native/layers/modal-focus-trap';
import { installNativeApp } from '../native/native-app';
import { installNativeConfig } from '../native/native-config';
import { installNativeNav } from '../native/navigation';
import { installNativeNotify } from '../native/notification-permission';
import { installScriptLoader } from '../native/script-loader';
import { installNativeShare } from '../native/share-export';
import { installHomeChrome } from '../native/splash/home-chrome-ready';
import { installNativeSplash } from '../native/splash/splash-facade';
import { installStatusBar } from '../native/status-bar/status-bar';
import { installThemeManager } from '../native/theme-manager';
import { installEngineFlags } from '../native-player/bridge/engine-flags';
import { installFollowReadRecorder } from '../native-player/bridge/follow-read-recorder';
import { installPlayerBridge } from '../native-player/bridge/player-bridge';
import { installScreenAvailability } from '../native-player/bridge/screen-availability';
import { socialShell } from '../personal-home/social-entry';
import { installUpdateStay } from '../updates/page/update-stay';
import { installNativeOta } from '../updates/page/update-triggers';
import { installShellFacade } from '../updates/shell/shell-facade';
import { installStoreBuild } from '../updates/shell/store-build';

// Owners of the native facade's members stand between its configuration and the facade itself.
runList([
  installStoreBuild,
  installNativeConfig,
  installServerSession,
  installScriptLoader,
  installUserBootstrap,
  followOtherTabs,
  installDeviceAccounts,
  installSignIn,
  installNativeSplash,
  installNativeNav,
  installNativeShare,
  installNativeNotify,
  installShellFacade,
  installUpdateStay,
  installNativeOta,
  installScreenAvailability,
  installPlayerBridge,
  installEngineFlags,
  installFollowReadRecorder,
  installNativeApp,
  installHomeChrome,
  installStatusBar,
  installThemeManager,
  installModalFocusTrap,
  installLegalPage,
  installLoginEntry,
  ...socialShell,
]);
