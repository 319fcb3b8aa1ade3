/** For `evaluate` or `addInitScript`: what the page would do after one time, it does after another. */
export function retime({ from, to }: { from: number; to: number }): void {
  const { setTimeout } = window;
  const wait = (run: () => void, ms: number) => setTimeout(run, ms === from ? to : ms);
  window.setTimeout = wait as typeof setTimeout;
}
