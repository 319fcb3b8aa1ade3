import { runList } from '../kernel/run-list';
import { installStateWrite } from '../kernel/state-write';
import { installDeviceAccounts } from '../native/device-accounts';
import { installHomeChrome } from '../native/home-chrome-ready';
import { installLegalPage } from '../native/legal-page';
import { installLoginDialog } from '../native/login-dialog';
import { installModalFocusTrap } from '../native/modal-focus-trap';
import { installNativeApp } from '../native/native-app';
import { installNativeConfig } from '../native/native-config';
import { installNativeNav } from '../native/navigation';
import { installNativeNotify } from '../native/notification-permission';
import { installScriptLoader } from '../native/script-loader';
import { installServerSession } from '../native/server-session';
import { installNativeShare } from '../native/share-export';
import { installSignIn } from '../native/sign-in';
import { installNativeSplash } from '../native/splash';
import { installStatusBar } from '../native/status-bar';
import { installThemeManager } from '../native/theme-manager';
import { installUserBootstrap } from '../native/user-bootstrap';
import { socialShell } from '../personal-home/social-entry';

// Owners of the native facade's members stand between its configuration and the facade itself.
runList([
  installStateWrite,
  installNativeConfig,
  installServerSession,
  installScriptLoader,
  installUserBootstrap,
  installDeviceAccounts,
  installSignIn,
  installNativeSplash,
  installNativeNav,
  installNativeShare,
  installNativeNotify,
  installNativeApp,
  installHomeChrome,
  installStatusBar,
  installThemeManager,
  installModalFocusTrap,
  installLegalPage,
  installLoginDialog,
  ...socialShell,
]);
