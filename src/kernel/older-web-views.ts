/** What the app uses and web views lack that are as old as Chromium 90. */
export function fillGaps(): void {
  const hasOwn = (target: object, name: PropertyKey) =>
    Reflect.getOwnPropertyDescriptor(target, name) !== undefined;
  fill(Object, 'hasOwn', hasOwn);
  const copy = (value: unknown) => (value === undefined ? value : JSON.parse(JSON.stringify(value)));
  fill(window, 'structuredClone', copy);
  fill(Array.prototype, 'at', function (this: unknown[], index: number) {
    return this[index < 0 ? this.length + index : index];
  });
}

/** Not among what a loop over the names finds, like the browser's own. */
function fill(owner: object, name: string, value: unknown): void {
  if (!(name in owner)) Object.defineProperty(owner, name, { value, writable: true, configurable: true });
}
