/*
 * Starts requests without a queue and remembers each one until it settles. `run` joins an equal
 * request under way or hands a new one to `ask`, which removes it at the end and pumps the lane.
 * The lane's focus decides which scope counts as live, and aborting a scope works on the same set
 * of requests.
 */
import { watchAccount } from '../kernel/account';
import { probe } from '../kernel/probe';
import { type AbortFetchOptions, abortError, type FetchTally } from '../kernel/request/abort-fetch';
import { isAbort } from './fetch-abort';
import type { Start } from './lane-policies';

/** Requests of the page in view start at once, and count for the lane all the same. */
export interface PageDirectFetch {
  /**
   * `pri` changes nothing about the start; it only goes into the report of a failure.
   */
  run<T>(url: string, pri: number, start: Start<T>, scope: string): Promise<T>;
  /** Whether a request of this scope goes direct now. */
  isLive(pri: number, scope: string): boolean;
  abortScope(scope: string): void;
  /** The usual way to start a page's JSON request. */
  startAbort<T = Record<string, unknown>>(
    url: string,
    timeoutMsg?: string,
    tally?: FetchTally | null,
    timeoutMs?: number | null,
  ): (signal?: AbortSignal) => Promise<T>;
  liveN(): number;
}

declare global {
  interface Window {
    LmrPageDirectFetch?: PageDirectFetch;
  }
}

interface LiveRequest {
  url: string;
  scope: string;
  controller: AbortController;
  sameAccount(): boolean;
  /**
   * Missing only while `ask` is making its first synchronous steps, since the request joins the
   * set before that.
   */
  promise?: Promise<unknown>;
}

const NEVER_DIRECT = ['', 'prefetch', 'random'];

export function createPageDirect(): PageDirectFetch {
  const live = new Set<LiveRequest>();

  function run<T>(url: string, pri: number, start: Start<T>, scope = ''): Promise<T> {
    // The scope must match too, or aborting one page would take the answer from another. An
    // aborted request stays in the set until its start settles, so it is passed over here.
    const same = [...live].find(
      other =>
        other.url === url && other.scope === scope && other.sameAccount() && !other.controller.signal.aborted,
    );
    if (same?.promise) return same.promise as Promise<T>;
    const request: LiveRequest = {
      url,
      scope,
      controller: new AbortController(),
      sameAccount: watchAccount(),
    };
    // This must come before `ask`: a start that throws at once is removed before `ask` returns,
    // and adding it afterwards would leave it in the set for good.
    live.add(request);
    const promise = ask(request, pri, start);
    request.promise = promise;
    return promise;
  }

  async function ask<T>(request: LiveRequest, pri: number, start: Start<T>): Promise<T> {
    const { url, scope, controller } = request;
    try {
      // Without `await` the request would leave the set as soon as it had started.
      return await start(controller.signal);
    } catch (error) {
      // Whatever error follows an abort, callers get the same abort error, and nothing is
      // reported.
      if (controller.signal.aborted || isAbort(error)) throw abortError();
      const fields = { persist: true, live: 1, waitMs: 0, key: url.slice(0, 80), pri: Number(pri) || 0 };
      probe('net.sched', { reason: 'page-direct', ...fields, ...(scope && { scope }) });
      throw error;
    } finally {
      // Removed before the pump, so that `liveN` no longer counts this request when the lane looks
      // for its next job.
      live.delete(request);
      window.LmrFetchLane?.pump();
    }
  }

  return {
    run,
    isLive: (_pri, scope) => !NEVER_DIRECT.includes(scope) && scope === window.LmrFetchLane?.focus(),
    abortScope(scope) {
      for (const request of live) if (request.scope === scope) request.controller.abort();
    },
    startAbort: startPageRequest,
    liveN: () => live.size,
  };
}

function startPageRequest<T>(
  url: string,
  timeoutMsg?: string,
  tally?: FetchTally | null,
  timeoutMs?: number | null,
): (signal?: AbortSignal) => Promise<T> {
  // Nothing is sent before this function is called, and the headers are read only then. A limit of
  // 0 is passed on, while null leaves the option out.
  return signal => {
    const options: AbortFetchOptions = { headers: window.LumoraNativeApp?.nativeRequestHeaders(), signal };
    if (timeoutMsg) options.timeoutMsg = timeoutMsg;
    if (typeof timeoutMs === 'number') options.timeoutMs = timeoutMs;
    return window.LmrAbortFetch!.run<T>(url, options, tally ?? {});
  };
}

export function installPageDirect(): void {
  window.LmrPageDirectFetch = createPageDirect();
}
