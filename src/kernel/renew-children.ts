/**
 * Shows other children, yet keeps those that look the same: a page that renews itself
 * doesn't flicker, and a strip stays where it was scrolled to.
 */
export function renewChildren(host: Element, wanted: readonly Element[]): void {
  const old = [...host.children];
  const present = [...old];
  const next = wanted.map(node => {
    const at = old.findIndex(other => other.isEqualNode(node));
    return at < 0 ? node : old.splice(at, 1)[0]!;
  });
  const isSame = next.length === present.length && next.every((node, index) => node === present[index]);
  if (!isSame) host.replaceChildren(...next);
}
