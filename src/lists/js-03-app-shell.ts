import { runList } from '../kernel/run-list';
import { installStateWrite } from '../kernel/state-write';
import { installDeviceAccounts } from '../native/device-accounts';
import { installNativeApp } from '../native/native-app';
import { installNativeConfig } from '../native/native-config';
import { installServerSession } from '../native/server-session';
import { installSignIn } from '../native/sign-in';
import { installUserBootstrap } from '../native/user-bootstrap';

// Owners of the native facade's members stand between its configuration and the facade itself.
runList([
  installStateWrite,
  installNativeConfig,
  installServerSession,
  installUserBootstrap,
  installDeviceAccounts,
  installSignIn,
  installNativeApp,
]);
