/** The downloads of packs and fonts: one for an id at a time, and all who wait hear of its progress. */
import { clamp } from '../../../kernel/clamp';
import { loadScript } from '../../../kernel/load-script';
import { throwLater } from '../../../kernel/throw-later';

export interface DownloadOptions {
  /** Hears the share that is there, 0 to 1. */
  onProgress?(share: number): void;
}

interface Download {
  outcome: Promise<boolean>;
  hearers: DownloadOptions[];
  share: number;
}

export type Downloads = ReturnType<typeof createDownloads>;

export async function packFetch() {
  if (!window.LmrThemePackFetch)
    await loadScript(`${window.LMR_CONTENT_CONFIG!.contentScriptBase}theme-download.js`);
  return window.LmrThemePackFetch!;
}

function callSafely(call: () => void): void {
  try {
    call();
  } catch (error) {
    throwLater(error);
  }
}

export function createDownloads() {
  const running = new Map<string, Download>();
  const listeners = new Set<() => void>();
  const notify = () => [...listeners].forEach(callSafely);

  function start(id: string, work: (emit: (share: number) => void) => Promise<boolean>): Download {
    const emit = (share: number) => {
      // What the phone tells late takes nothing back.
      download.share = clamp(share || 0, download.share, 1);
      for (const { onProgress } of download.hearers) callSafely(() => onProgress?.(download.share));
    };
    const outcome = Promise.resolve(emit)
      .then(work)
      .catch(() => false)
      .then(isThere => {
        if (isThere) emit(1);
        running.delete(id);
        notify();
        return isThere;
      });
    const download: Download = { outcome, hearers: [], share: 0 };
    running.set(id, download);
    notify();
    return download;
  }

  return {
    notify,
    /** The answer removes the listener. */
    onChange(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    isRunning: (id: string) => running.has(id),
    /** Starts it, or joins the one that runs. Never rejects. */
    join(id: string, options: DownloadOptions, work: Parameters<typeof start>[1]): Promise<boolean> {
      const download = running.get(id) ?? start(id, work);
      download.hearers.push(options);
      if (download.share) options.onProgress?.(download.share);
      return download.outcome;
    },
  };
}
