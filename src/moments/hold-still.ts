/**
 * Whatever comes or goes above it, the field that somebody types into stays where it is on the screen, and so does
 * the button under a finger.
 */
export function holdStill(host: Element, change: () => void): void {
  const held = host.querySelector('input:focus, button:active');
  const topOf = () => held?.getBoundingClientRect().top ?? 0;
  const before = topOf();
  change();
  const moved = topOf() - before;
  if (!moved || before < 0 || before > innerHeight) return;
  const scroller = host.closest('.lmr-scroll') ?? document.scrollingElement!;
  scroller.scrollTop += moved;
}
