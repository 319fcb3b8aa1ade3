import { runList } from '../kernel/run-list';
import { installStateWrite } from '../kernel/state-write';
import { installNativeApp } from '../native/native-app';
import { installNativeConfig } from '../native/native-config';

// Owners of the native facade's members stand between its configuration and the facade itself.
runList([installStateWrite, installNativeConfig, installNativeApp]);
