/** The element that holds all text of a lyric line, so that pinyin and effects can replace it whole. */
interface FullLyricHost {
  ensure(line: Element | null | undefined): HTMLElement | null;
  /** Gives back the hosts that lines with pinyin have lost. */
  ensureMissing(container: Element | null | undefined): void;
}

declare global {
  interface Window {
    LmrFullLyricHost?: FullLyricHost;
  }
}

const HOST = 'full-lyric-text';

/** The line's host, made around its content where it is missing. Translations have none. */
export function ensureLyricHost(line: Element | null | undefined): HTMLElement | null {
  if (!line?.classList || line.classList.contains('translation')) return null;
  const found = Array.from(line.children).find(child => child.classList.contains(HOST));
  if (found) return found as HTMLElement;
  const host = document.createElement('div');
  host.className = HOST;
  host.append(...line.childNodes);
  line.append(host);
  return host;
}

export function installFullLyricHost(): void {
  window.LmrFullLyricHost = {
    ensure: ensureLyricHost,
    ensureMissing(container) {
      for (const line of container?.querySelectorAll('.lyric-line:not(.translation)') ?? []) {
        if (line.querySelector('.py-pair') && !line.querySelector(`.${HOST}`)) ensureLyricHost(line);
      }
    },
  };
}
