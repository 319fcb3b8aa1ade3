export const scrollerOf = (element: Element) => element.closest('.lmr-scroll') ?? document.scrollingElement!;

export function isInView(element: Element): boolean {
  const { top, bottom } = element.getBoundingClientRect();
  return bottom > 0 && top < innerHeight;
}

/** Whatever comes or goes above it, the element stays where it is on the screen. */
export function holdStill(element: Element | null | undefined, change: () => void): void {
  const held = element && isInView(element) ? element : null;
  const topOf = () => held?.getBoundingClientRect().top ?? 0;
  const before = topOf();
  change();
  if (!held?.isConnected) return;
  const moved = topOf() - before;
  if (moved) scrollerOf(held).scrollTop += moved;
}
