/**
 * Starts the modules of a list, top to bottom. One that throws doesn't stop those after it:
 * its error is raised again in a task of its own, where the crash log sees it.
 */
export function runList(installs: readonly (() => void)[]): void {
  for (const install of installs) {
    try {
      install();
    } catch (error) {
      setTimeout(() => {
        throw error;
      });
    }
  }
}
