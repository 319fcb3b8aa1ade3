/**
 * Makes an element look like another. Whatever is alike stays in the page, with the finger or the focus on it,
 * and so do attributes that others have added.
 */
export function renewElement(old: Element, fresh: Element): void {
  for (const { name, value } of fresh.attributes) {
    if (old.getAttribute(name) !== value) old.setAttribute(name, value);
  }
  const [nodes, wanted] = [[...old.childNodes], [...fresh.childNodes]];
  const isAlike =
    nodes.length === wanted.length && nodes.every((node, at) => node.nodeName === wanted[at]!.nodeName);
  if (!isAlike) return old.replaceChildren(...wanted);
  for (const [at, node] of nodes.entries()) {
    const next = wanted[at]!;
    if (node instanceof Element) renewElement(node, next as Element);
    else if (node.nodeValue !== next.nodeValue) node.nodeValue = next.nodeValue;
  }
}
