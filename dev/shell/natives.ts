/** The window's own functions, kept before any module of the page wraps them. */
export interface Natives {
  setTimeout(run: () => void, ms?: number): number;
  clearTimeout(timer: number): void;
  setInterval(run: () => void, ms?: number): number;
  clearInterval(timer: number): void;
  fetch: typeof fetch;
  newAudio(): HTMLAudioElement;
  newAudioContext(): AudioContext;
}

/**
 * Each function is bound to its window, because browser functions such as fetch throw when they
 * are called on another object, here the returned one.
 */
export function keepNatives(host: Window & typeof globalThis): Natives {
  // Read once, so the two factories go on building from these constructors even if the window's
  // properties are replaced later.
  const { Audio, AudioContext } = host;
  return {
    setTimeout: host.setTimeout.bind(host) as Natives['setTimeout'],
    clearTimeout: host.clearTimeout.bind(host),
    setInterval: host.setInterval.bind(host) as Natives['setInterval'],
    clearInterval: host.clearInterval.bind(host),
    fetch: host.fetch.bind(host),
    newAudio: () => new Audio(),
    newAudioContext: () => new AudioContext(),
  };
}
