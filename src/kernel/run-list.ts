import { throwLater } from './throw-later';

/** Runs them top to bottom. One that throws doesn't stop those after it. */
export function runList(installs: readonly (() => void)[]): void {
  for (const install of installs) {
    try {
      install();
    } catch (error) {
      throwLater(error);
    }
  }
}
