import { createNativeSplash } from '../native/splash/splash';
import { createReload } from '../updates/page/reload';
import { installShellGate } from '../updates/shell/shell-gate';

installShellGate();
window.LmrInShell = { createNativeSplash, createReload };
// Comes later than the facade in a browser only.
window.LmrNativeApk?.attachApkGate();
