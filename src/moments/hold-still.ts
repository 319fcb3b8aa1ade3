/** Whatever comes or goes above it, the element stays where it is on the screen. */
export function holdStill(held: Element | null, change: () => void): void {
  const topOf = () => held?.getBoundingClientRect().top ?? 0;
  const before = topOf();
  change();
  if (!held?.isConnected || before < 0 || before > innerHeight) return;
  const moved = topOf() - before;
  const scroller = held.closest('.lmr-scroll') ?? document.scrollingElement!;
  if (moved) scroller.scrollTop += moved;
}
