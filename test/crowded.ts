/**
 * Runs in the page, and names the words and controls that can't be read or reached: cut off, out of their
 * card, beyond the edge of the screen, or under others. What can be scrolled into view is in order, and so
 * is an ellipsis that leaves some letters.
 */
export function crowded(root: string): string[] {
  // A control gives one box, a text one for each rectangle of its range: words wrapped over two
  // lines are two things with the same element.
  interface Thing {
    element: Element;
    box: DOMRect;
    isText: boolean;
  }
  const CONTROLS = '.lmr-switch, .lmr-i, .lmr-settings-chevron';
  const LEAST_LETTERS = 2;
  // Pixels by which an edge may be passed, and up to which a remainder or an overlap is ignored.
  const SLACK = 2;
  const found = new Set<string>();
  const page = new DOMRect(0, 0, innerWidth, innerHeight);

  const styles = new Map<Element, CSSStyleDeclaration>();
  function styleOf(element: Element): CSSStyleDeclaration {
    const style = styles.get(element) ?? getComputedStyle(element);
    styles.set(element, style);
    return style;
  }
  const nameOf = ({ id, localName, className, textContent }: Element) =>
    `${id ? `#${id}` : `${localName}.${className}`} "${textContent!.trim().slice(0, 12)}"`;
  const isPainted = (element: Element) => !/transparent|, 0\)$/.test(styleOf(element).backgroundColor);

  // Boxes that lie apart give 0 and no negative size: 0 to 10 and 20 to 30 across have left 20 and
  // right 10, so width 0.
  function shared(a: DOMRect, b: DOMRect): DOMRect {
    const [left, top] = [Math.max(a.left, b.left), Math.max(a.top, b.top)];
    const [right, bottom] = [Math.min(a.right, b.right), Math.min(a.bottom, b.bottom)];
    return new DOMRect(left, top, Math.max(0, right - left), Math.max(0, bottom - top));
  }

  /** What shows of it: nothing on the next page of a pager. */
  function shownPart({ element, box }: Thing): DOMRect {
    let shown = box;
    let isOnGround = false;
    // Once an ancestor scrolls or cuts on purpose in one direction, edges farther out say nothing
    // about that direction, so it stays free for the rest of the climb.
    const isFree = { across: false, along: false };
    const isOut = (edge: DOMRect) =>
      (!isFree.across && (shown.left < edge.left - SLACK || shown.right > edge.right + SLACK)) ||
      (!isFree.along && (shown.top < edge.top - SLACK || shown.bottom > edge.bottom + SLACK));
    for (let at = element; at !== document.body; at = at.parentElement!) {
      const { display, position, overflowX, overflowY, textOverflow, webkitLineClamp } = styleOf(at);
      // Inline boxes don't clip, and `contents` has no box at all, so there is no edge to hold
      // against.
      if (display === 'inline' || display === 'contents') continue;
      const edge = at.getBoundingClientRect();
      // One direction answers for both: beside `hidden`, `auto` or `scroll` in the other, the
      // browser turns `visible` into `auto`.
      const hides = overflowX !== 'visible';
      const isCutOnPurpose = textOverflow === 'ellipsis' || webkitLineClamp !== 'none';
      // Whole pages scroll along only.
      const isPage = edge.width >= innerWidth && edge.height > innerHeight / 2;
      isFree.across ||= isCutOnPurpose || (/auto|scroll/.test(overflowX) && !isPage);
      isFree.along ||= isCutOnPurpose || /auto|scroll/.test(overflowY);
      const rest = hides ? shared(shown, edge) : shown;
      // What is scrolled away or on another page of a pager ends here, before it could be named as
      // cut off.
      if (!rest.width || !rest.height) return rest;
      // Must ask about `shown` as it was before this ancestor clipped it. Were `rest` taken over
      // first, nothing could stick out of an edge that hides.
      if (isOut(edge)) {
        if (hides) found.add(`${nameOf(element)} is cut off by ${nameOf(at)}`);
        else if (isPainted(at) && !isOnGround) found.add(`${nameOf(element)} leaves ${nameOf(at)}`);
      }
      shown = rest;
      // Set after the check, so the nearest painted box is the card that counts, and leaving one
      // farther out is not named.
      isOnGround ||= isPainted(at);
      // A fixed box is placed by the screen and not by its ancestors, so the screen is the last
      // edge to test.
      if (position !== 'fixed') continue;
      if (isOut(page)) found.add(`${nameOf(element)} leaves the screen`);
      break;
    }
    return shown;
  }

  const host = document.querySelector(root)!;
  // Books and printed pages fit their letters in when they are made.
  const isShown = (element: Element) =>
    element.checkVisibility({ opacityProperty: true, visibilityProperty: true }) &&
    !element.closest('[inert], .lmr-guji-book, .lmr-doc-paper');
  const things: Thing[] = [...host.querySelectorAll(CONTROLS)]
    .filter(isShown)
    .map(element => ({ element, box: element.getBoundingClientRect(), isText: false }));
  const texts = document.createTreeWalker(host, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const element = texts.currentNode.parentElement!;
    const { fontSize, writingMode, textOverflow } = styleOf(element);
    const size = Number.parseFloat(fontSize);
    if (!texts.currentNode.nodeValue!.trim() || !size || !isShown(element)) continue;
    const isCut = textOverflow === 'ellipsis' && element.scrollWidth > element.clientWidth;
    // With letters of 16 px the least is 2 * 16 = 32 px: a cut text with 30 px of room is named,
    // one with 40 px is not.
    if (isCut && element.clientWidth < LEAST_LETTERS * size)
      found.add(`hardly anything is left of ${nameOf(element)}`);
    const range = document.createRange();
    range.selectNodeContents(texts.currentNode);
    const isUpright = writingMode !== 'horizontal-tb';
    for (const { x, y, width, height } of range.getClientRects()) {
      // The letters without the room between the lines.
      const room = Math.max(0, (isUpright ? width : height) - 0.86 * size);
      const [across, along] = isUpright ? [room, 0] : [0, room];
      const box = new DOMRect(x + across / 2, y + along / 2, width - across, height - along);
      things.push({ element, box, isText: true });
    }
  }

  // `shownPart` also fills `found` on the way. From here on the boxes hold only what shows, so
  // hidden parts can't collide.
  const seen = things
    .map(thing => ({ ...thing, box: shownPart(thing) }))
    .filter(({ box }) => box.width > SLACK && box.height > SLACK);
  /** What floats may lie over what scrolls below it. */
  function floats(element: Element, over: Element): boolean {
    // `over` itself is not asked: if it floats, both things float with it and still must not
    // collide.
    for (let at = element; at !== over; at = at.parentElement!)
      if (/fixed|sticky/.test(styleOf(at).position)) return true;
    return false;
  }
  seen.forEach((one, at) => {
    for (const other of seen.slice(at + 1)) {
      // Two controls are not compared with each other, nor are the lines of one element.
      if (!(one.isText || other.isText) || one.element === other.element) continue;
      const { width, height } = shared(one.box, other.box);
      if (width <= SLACK || height <= SLACK) continue;
      // Climbs to the nearest common ancestor, which is the element itself if it contains the
      // other.
      let both = one.element;
      while (!both.contains(other.element)) both = both.parentElement!;
      // A count lies over the corner of its icon.
      const isCount = one.isText !== other.isText && both.closest('button');
      if (isCount || floats(one.element, both) || floats(other.element, both)) continue;
      found.add(`${nameOf(one.element)} and ${nameOf(other.element)} lie over one another`);
    }
  });
  return [...found];
}
