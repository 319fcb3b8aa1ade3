import { buildSettings } from '../build-settings';
import { readText } from '../storage/storage';

/**
 * Most works have no cover of their own and get one of a fixed set from the media host.
 * The app carries the same pictures, so these load without the network.
 */
export interface CoverLocal {
  /** The packaged path of such a cover; any other value unchanged. */
  localUrl(url: unknown): string;
  /** Rewrites the images that are there, and tells how many. */
  patchImages(root?: ParentNode | null): number;
  /** Rewrites images as they are added, under one element for the whole page. */
  watch(root?: Element | null): boolean;
  readonly on: boolean;
  readonly watching: boolean;
  readonly RE_REMOTE: RegExp;
}

declare global {
  interface Window {
    LmrCoverLocal?: CoverLocal;
  }
}

const OFF_KEY = 'lmr_cover_local_off';
const COVERS = 260;

function remoteCoverPattern(mediaBase: string): RegExp {
  const place = mediaBase.replace(/^https?:\/\//i, '').replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  return new RegExp(`^https?://${place}/avasuiji/(\\d+)\\.jpg(?:[?#].*)?$`, 'is');
}

export function createCoverLocal(mediaBase: string, on: boolean): CoverLocal {
  const remote = remoteCoverPattern(mediaBase);
  let watching = false;

  function localUrl(url: unknown): string {
    const text = String(url ?? '');
    const number = on ? Number(remote.exec(text)?.[1]) : 0;
    return number >= 1 && number <= COVERS ? `avasuiji/${number}.webp` : text;
  }

  function patch(image: Element): boolean {
    const source = image.getAttribute('src') ?? '';
    const local = localUrl(source);
    if (local === source) return false;
    image.setAttribute('src', local);
    return true;
  }

  function patchImages(root: ParentNode | null = document): number {
    return on ? [...(root ?? document).querySelectorAll('img[src]')].filter(patch).length : 0;
  }

  function watch(root: Element | null = document.body): boolean {
    const target = root ?? document.body;
    if (!on || watching || !target) return false;
    const observer = new MutationObserver(records => {
      for (const node of records.flatMap(record => [...record.addedNodes])) {
        if (!(node instanceof Element)) continue;
        if (node.matches('img[src]')) patch(node);
        patchImages(node);
      }
    });
    observer.observe(target, { childList: true, subtree: true });
    watching = true;
    return true;
  }

  return {
    localUrl,
    patchImages,
    watch,
    on,
    get watching() {
      return watching;
    },
    RE_REMOTE: remote,
  };
}

export function installCoverLocal(): void {
  window.LmrCoverLocal = createCoverLocal(buildSettings.mediaBase, readText(OFF_KEY) !== '1');
}
