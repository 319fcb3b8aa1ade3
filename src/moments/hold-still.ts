export const scrollerOf = (element: Element) => element.closest('.lmr-scroll') ?? document.scrollingElement!;

export function isInView(element: Element): boolean {
  const { top, bottom } = element.getBoundingClientRect();
  return bottom > 0 && top < innerHeight;
}

/** Whatever comes or goes above it, the first of these that is in view stays where it is on the screen. */
export function holdStill(elements: readonly (Element | null)[], change: () => void): void {
  const held = elements.find(element => element && isInView(element));
  const topOf = () => held?.getBoundingClientRect().top ?? 0;
  const before = topOf();
  change();
  if (!held?.isConnected) return;
  const moved = topOf() - before;
  if (moved) scrollerOf(held).scrollTop += moved;
}
