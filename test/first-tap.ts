import type { BrowserContext } from 'playwright-core';

/**
 * A phone's browser plays nothing aloud before the first tap. The test browser has that rule too, but takes
 * each call of a test into the page for a tap.
 */
export const silentUntilTap = (context: BrowserContext) =>
  context.addInitScript(() => {
    let isTapped = false;
    for (const type of ['mousedown', 'pointerup', 'keydown']) {
      const note = (event: Event) => (isTapped ||= event.isTrusted);
      addEventListener(type, note, true);
    }
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = async function (this: HTMLMediaElement) {
      if (!isTapped && !this.muted) throw new DOMException('No tap yet', 'NotAllowedError');
      return play.call(this);
    };
  });
