/** Those that look the same as a child are that child. */
function keepAlike(host: Element, wanted: readonly Element[]): Element[] {
  const old = [...host.children];
  return wanted.map(node => {
    const at = old.findIndex(other => other.isEqualNode(node));
    return at < 0 ? node : old.splice(at, 1)[0]!;
  });
}

/**
 * Shows other children, yet keeps those that look the same: a page that renews itself
 * doesn't flicker, and a strip stays where it was scrolled to. Those that do different things must
 * differ in an attribute.
 */
export function renewChildren(host: Element, wanted: readonly Element[]): void {
  placeChildren(host, keepAlike(host, wanted));
}

/** The same for rows with keys of their own: a tap on its way to one doesn't press what takes its place. */
export function renewRows(list: Element, wanted: readonly Element[]): void {
  const rows = keepAlike(list, wanted);
  const isMoving = rows.length !== list.children.length || rows.some((row, at) => row !== list.children[at]);
  if (isMoving) window.LmrTaps?.rowsMove(list);
  placeChildren(list, rows);
}

/**
 * Gives an element these children, and moves as few of them as it can: whoever is taken out, even for
 * a moment, loses the focus, the keyboard and the finger that rests on it.
 */
export function placeChildren(host: Element, next: readonly Element[]): void {
  const wanted = new Set<Node>(next);
  for (const node of [...host.childNodes]) if (!wanted.has(node)) node.remove();
  const staying = inOrder(host, next);
  let follower: Element | null = null;
  for (const node of [...next].reverse()) {
    if (!staying.has(node)) host.insertBefore(node, follower);
    follower = node;
  }
}

interface Chain {
  node: Element;
  place: number;
  before?: Chain;
}

/** As many children as already follow one another as wanted. */
function inOrder(host: Element, next: readonly Element[]): Set<Element> {
  const places = new Map([...host.children].map((node, place) => [node, place]));
  /** For each length the chain that ends furthest up. */
  const chains: Chain[] = [];
  for (const node of next) {
    const place = places.get(node);
    if (place === undefined) continue;
    let length = chains.length;
    while (length && chains[length - 1]!.place > place) length--;
    chains[length] = { node, place, before: chains[length - 1] };
  }
  const staying = new Set<Element>();
  for (let link = chains.at(-1); link; link = link.before) staying.add(link.node);
  return staying;
}
