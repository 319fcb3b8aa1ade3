/** Takes away what browsers have learnt since Chromium 90. */
export function growOld(): void {
  // Static functions are listed with their constructor, methods with the prototype. The prototype
  // above that of `Uint8Array` is the one that all typed arrays share. As an init script the
  // function is sent over as text, so it can use nothing from outside its own body.
  const since90: [owner: object | undefined, names: string][] = [
    [Array.prototype, 'at findLast findLastIndex toSorted toReversed toSpliced with'],
    [Array, 'fromAsync'],
    [String.prototype, 'at isWellFormed'],
    [Object.getPrototypeOf(Uint8Array.prototype), 'at findLast findLastIndex toSorted toReversed with'],
    [Object, 'hasOwn groupBy'],
    [Map, 'groupBy'],
    [Set.prototype, 'union intersection difference isSubsetOf isSupersetOf isDisjointFrom'],
    [Promise, 'withResolvers try'],
    [URL, 'canParse parse'],
    [Response, 'json'],
    [AbortSignal, 'timeout any'],
    [AbortSignal.prototype, 'throwIfAborted reason'],
    [Crypto.prototype, 'randomUUID'],
    [Element.prototype, 'checkVisibility getHTML setHTMLUnsafe'],
    [HTMLElement.prototype, 'inert popover showPopover hidePopover togglePopover'],
    [CanvasRenderingContext2D.prototype, 'roundRect createConicGradient reset letterSpacing'],
    [window, 'structuredClone reportError navigation scheduler'],
  ];
  // `Reflect.deleteProperty` returns false where a plain `delete` in a module would throw, so a
  // name that can't be removed doesn't end the loop.
  for (const [owner, names] of since90) {
    for (const name of names.split(' ')) if (owner) Reflect.deleteProperty(owner, name);
  }
}
