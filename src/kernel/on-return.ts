import { onNative } from './native-bridge';

/** Runs whenever the user comes back to the app. Several signals may tell of one return. */
export function onReturn(run: () => void): void {
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) run();
  });
  onNative('Lifecycle', 'appStateChange', ({ isActive }) => isActive && run());
  onNative('Lifecycle', 'resume', run);
}
