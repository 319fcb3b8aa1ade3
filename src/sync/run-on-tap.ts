/** A tap runs the task. Taps while it runs are lost: they would do it twice. */
export function runOnTap(button: HTMLElement, run: () => unknown): void {
  let isRunning = false;
  button.addEventListener('click', async () => {
    if (isRunning) return;
    isRunning = true;
    try {
      await run();
    } finally {
      isRunning = false;
    }
  });
}
