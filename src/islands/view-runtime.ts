import { signal } from '@preact/signals';
import { type ComponentChild, Fragment, h, render } from 'preact';
import { jsx, jsxs } from 'preact/jsx-runtime';

export interface ViewApp {
  unmount(): void;
}

/** The component runtime that all islands of the page share. */
export interface ViewRuntime {
  /**
   * An object that redraws whoever read a changed field. It's read and written like a plain one;
   * its lists are replaced, never changed in place.
   */
  record<T extends object>(start: T): T;
  /** Empties the host and draws into it. A change of a record redraws in a microtask. */
  app(host: Element, draw: () => ComponentChild): ViewApp;
  h: typeof h;
  jsx: typeof jsx;
  jsxs: typeof jsxs;
  Fragment: typeof Fragment;
}

declare global {
  interface Window {
    View?: ViewRuntime;
  }
}

export function record<T extends object>(start: T): T {
  const fields = Object.entries(start).map(([name, value]) => {
    const field = signal<unknown>(value);
    const access: PropertyDescriptor = {
      enumerable: true,
      get: () => field.value,
      set: next => {
        field.value = next;
      },
    };
    return [name, access] as const;
  });
  return Object.defineProperties({}, Object.fromEntries(fields)) as T;
}

export function app(host: Element, draw: () => ComponentChild): ViewApp {
  host.replaceChildren();
  render(h(draw, null), host);
  return { unmount: () => render(null, host) };
}

export function installViewRuntime(): void {
  window.View = { record, app, h, jsx, jsxs, Fragment };
}
