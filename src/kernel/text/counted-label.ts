/** A button's label takes the place of all that it shows, so the count has to stand in the label too. */
export function labelWithCount(button: Element | null, name: string, count: number | string): void {
  button?.setAttribute('aria-label', count ? `${name} ${count}` : name);
}
