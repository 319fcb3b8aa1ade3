/**
 * Loads a script once for the whole page. The marks live on `window`, because scripts that load on
 * demand carry their own copies of this file.
 */
declare global {
  interface Window {
    __lmrScripts?: Map<string, Promise<void>>;
    /** Path → address in memory, once an update has replaced the folder that this page runs from. */
    __lmrKeptScripts?: Map<string, string>;
  }
}

/** A web site names its edition in the addresses of the page's own lists: "?v=…". The phone's files have none. */
function siteVersion(): string {
  const list = document.querySelector<HTMLScriptElement>('script[src*="js/lmr-list/"]');
  return list ? new URL(list.src).search : '';
}

/** Where the script lies in the edition that this page runs. */
export function ownEdition(src: string): string {
  const { pathname, search, origin } = new URL(src, location.href);
  const isOurs = !search && origin === location.origin;
  return window.__lmrKeptScripts?.get(pathname) ?? src + (isOurs ? siteVersion() : '');
}

export function loadScript(src: string): Promise<void> {
  const marks = (window.__lmrScripts ??= new Map());
  const known = marks.get(src);
  if (known) return known;
  const loading = new Promise<void>((resolve, reject) => {
    const script = document.createElement('script');
    script.src = ownEdition(src);
    script.onload = () => resolve();
    script.onerror = () => {
      // A failed script may be asked for again, so it leaves neither mark nor element.
      marks.delete(src);
      script.remove();
      reject(new Error(`Script failed: ${src}`));
    };
    document.head.append(script);
  });
  marks.set(src, loading);
  return loading;
}
