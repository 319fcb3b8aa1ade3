/** The way from an island back to the classic code, which does all the work. */

/** Clicks the classic control, so that its own handler runs. False when it is gone. */
export function click(control: HTMLElement | null | undefined): boolean {
  control?.click();
  return Boolean(control);
}

export const press = (id: string) => () => click(document.getElementById(id));

export const textIn = (id: string) => document.getElementById(id)?.textContent ?? '';

export const notAllowed = (name: string) => new Error(`bridge whitelist miss: ${name}`);

/** A bridge's `invoke`: an island can ask for these actions and for no others. */
export function allowOnly<Payload>(actions: Record<string, (payload: Payload) => unknown>) {
  const table = new Map(Object.entries(actions));
  return (name: string, payload?: Payload): unknown => {
    const action = table.get(name);
    if (!action) throw notAllowed(name);
    return action(payload as Payload);
  };
}

export function createChannel() {
  const target = new EventTarget();
  return {
    /** The answer ends it. */
    subscribe(event: string, listener: (payload: unknown) => void): () => void {
      const hear = (told: Event) => listener((told as CustomEvent).detail);
      target.addEventListener(event, hear);
      return () => target.removeEventListener(event, hear);
    },
    emit(event: string, detail?: unknown): void {
      target.dispatchEvent(new CustomEvent(event, { detail }));
    },
  };
}

/** Calls `copy` now and whenever the classic code has changed these nodes. The answer ends it. */
export function follow(classic: string, copy: () => void): () => void {
  const watch = new MutationObserver(copy);
  for (const node of document.querySelectorAll(classic)) {
    watch.observe(node, { subtree: true, childList: true, characterData: true, attributes: true });
  }
  copy();
  return () => watch.disconnect();
}
