import { watchAccount } from '../../kernel/account';
import { onAccountChange } from '../../kernel/page-events';
import { probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/text/whole-number';
import type { WorkId } from '../../kernel/work';
import { apiUrl, askJson } from './address/signing-request';
import { currentCore } from './current-core';
import type { PlayerCore } from './player-core';

/** Counts the seconds in which sound really plays, and reports them to the server in batches. */
export interface ListenReport {
  /** Follows a media element, the player's or a video's, in place of what was followed before. */
  bindReporter(element: HTMLMediaElement | null): void;
  /** Follows the player's events, while the phone's engine plays. */
  bindReporterCore(core: PlayerCore | null): void;
  /** Counts on for a sound that nobody here can follow. */
  tickListenDelta(): void;
  flushReport(): Promise<void>;
  /** What the next seconds count for. With "audio" again, the player is followed again. */
  setReportWorkId(id: WorkId, media?: string): void;
}

type Source = HTMLMediaElement | PlayerCore;

const REPORT_FROM_S = 15;
const SPACING_MS = 5000;
/** A longer gap is a page that slept, or sound that stalled. What the phone's engine has sounded it tells itself. */
const LONGEST_TICK_S = 5;
const TIMER_MS = 30_000;

export function createListenReport(): ListenReport {
  let pending = 0;
  let workId = 0;
  let media: 'audio' | 'video' = 'audio';
  let sentAt = -SPACING_MS;
  /** When the running slice was last counted, 0 while none runs. By a clock that nobody puts back. */
  let tickedAt = 0;
  let followed: Source | null = null;
  /** What the player gave last, to go back to after a video. */
  let ofPlayer: Source | null = null;
  let leave = () => {};
  let watched: PlayerCore | null = null;

  function adoptWork(): void {
    const playing = media === 'video' ? 0 : wholeNumber(currentCore()?.track?.id);
    if (!playing) return;
    if (workId && playing !== workId) void flushReport();
    workId = playing;
  }

  function count(seconds: number): void {
    adoptWork();
    pending += seconds;
    if (pending >= REPORT_FROM_S) void flushReport();
  }

  function tickListenDelta(): void {
    const now = performance.now();
    const seconds = tickedAt ? (now - tickedAt) / 1000 : 0;
    tickedAt = now;
    count(seconds < LONGEST_TICK_S ? seconds : 0);
  }

  function endSlice(): void {
    tickedAt = 0;
    void flushReport();
  }

  async function flushReport(): Promise<void> {
    const seconds = Math.floor(pending);
    if (seconds < 1 || performance.now() - sentAt < SPACING_MS) return;
    sentAt = performance.now();
    pending -= seconds;
    const reported = workId;
    const sameAccount = watchAccount();
    try {
      const answer = await askJson<{ success?: boolean }>(apiUrl('api/report_listen.php', {}), {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ seconds, work_id: reported, media }),
      });
      const http = answer._httpStatus;
      if (http < 400 && answer.success !== false) return;
      probe('listen.report', { reason: http >= 400 ? 'http' : 'reject', http, workId: reported });
    } catch {
      // The seconds go out with a later report.
    }
    if (sameAccount()) pending += seconds;
  }

  function followElement(element: HTMLMediaElement): () => void {
    const leaving = new AbortController();
    const { signal } = leaving;
    element.addEventListener('timeupdate', () => !element.paused && tickListenDelta(), { signal });
    element.addEventListener('pause', endSlice, { signal });
    element.addEventListener('ended', endSlice, { signal });
    return () => leaving.abort();
  }

  function followCore(core: PlayerCore): () => void {
    const turn = (playing: boolean) => !playing && void flushReport();
    core.on('listened', count).on('playstate', turn);
    return () => core.off('listened', count).off('playstate', turn);
  }

  function follow(source: Source | null): void {
    if (!source) return;
    const core = currentCore();
    if (core && core !== watched) {
      watched = core;
      core.on('trackchange', adoptWork);
    }
    if (!followed) setInterval(flushReport, TIMER_MS);
    if (source !== followed) {
      leave();
      followed = source;
      leave = source instanceof HTMLMediaElement ? followElement(source) : followCore(source);
    }
    if (!(source instanceof HTMLVideoElement)) ofPlayer = source;
    tickedAt = 0;
    adoptWork();
  }

  // A report goes out with the session of the moment, so that of the last listener is past.
  onAccountChange(() => {
    pending = 0;
    if (tickedAt) tickedAt = performance.now();
  });

  return {
    bindReporter: follow,
    bindReporterCore: follow,
    tickListenDelta,
    flushReport,
    setReportWorkId(id, given) {
      workId = wholeNumber(id);
      media = given === 'video' ? 'video' : 'audio';
      if (media === 'audio' && followed !== ofPlayer) follow(ofPlayer);
    },
  };
}
