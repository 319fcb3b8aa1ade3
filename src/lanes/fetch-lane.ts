import { watchAccount } from '../kernel/account';
import { probe } from '../kernel/probe';
import { abortError } from '../kernel/request/abort-fetch';
import { isAbort } from './fetch-abort';
import {
  chooseNext,
  expiredJobs,
  type Job,
  jobsOfScope,
  jobToGiveWay,
  mayEnter,
  PLACES,
  type Priority,
  type Start,
  staleJobs,
} from './lane-policies';
import { PageAnswer } from './page-answer';

/**
 * The page's one way to the server: equal requests are joined, four run at a time, and what the
 * user waits for goes first.
 */
export interface FetchLane {
  /** Priority 2: wanted now; 1: ordinary; 0: background. The scope names the page that asks. */
  run<T>(url: string, pri: number, start: Start<T>, scope: string): PageAnswer<T>;
  /** The requests of a page that is left are cancelled. */
  release(scope: string): void;
  /** 1 while a request whose address contains the text waits or runs. */
  inflight(url: string): 0 | 1;
  /** Names the page in view, whose requests never wait. */
  setFocus(scope: string): void;
  focus(): string;
  /** Lets waiting requests in as far as places are free. */
  pump(): void;
}

declare global {
  interface Window {
    LmrFetchLane?: FetchLane;
  }
}

const LONG_WAIT_MS = 2000;

function priorityOf(value: unknown): Priority {
  const number = Number(value);
  return number >= 2 ? 2 : number === 1 ? 1 : 0;
}

export function createFetchLane(): FetchLane {
  let focusScope = '';
  let wait: Job[] = [];
  let fly: Job[] = [];
  /** Every job that hasn't settled, by its address. */
  const known = new Map<string, Job>();

  let sameAccount = watchAccount();

  const busy = () => fly.length + (window.LmrPageDirectFetch?.liveN() ?? 0);

  function run<T>(url: string, pri: number, start: Start<T>, scope = ''): PageAnswer<T> {
    // The next account joins no request of the last.
    if (!sameAccount()) known.clear();
    sameAccount = watchAccount();
    const job = known.get(url);
    const direct = window.LmrPageDirectFetch;
    const fresh =
      job && !job.controller.signal.aborted
        ? (job.promise as Promise<T>)
        : direct?.isLive(pri, scope)
          ? direct.run(url, pri, start, scope)
          : (submit(url, priorityOf(pri), start, scope) as Promise<T>);
    return window.LmrPageLast?.deliver(url, scope, fresh) ?? new PageAnswer(fresh);
  }

  function submit(key: string, asked: Priority, start: Start, scope: string): Promise<unknown> {
    if (!key || typeof start !== 'function') return Promise.reject(new Error('empty'));
    const pri = asked === 1 && scope && scope === focusScope ? 2 : asked;
    let job = known.get(key);
    if (job) job.pri = Math.max(job.pri, pri) as Priority;
    else {
      job = createJob(key, pri, start, scope);
      known.set(key, job);
      wait.push(job);
    }
    makeRoom({ key, pri, scope });
    pump();
    return job.promise;
  }

  function makeRoom({ key, pri, scope }: Pick<Job, 'key' | 'pri' | 'scope'>): void {
    if (scope !== 'play' || pri === 2) {
      const stale = [...staleJobs(wait, { key, scope }), ...staleJobs(fly, { key, scope })];
      stale.forEach(cancel);
      const kind = scope === 'play' ? 'play' : 'prefetch';
      if (stale.length) note(`stale-${kind}-abort`, { key: `stale-${kind}`, n: stale.length });
    }
    if (pri < 2 || busy() < PLACES) return;
    const givesWay = jobToGiveWay(fly, key);
    if (!givesWay) return;
    cancel(givesWay);
    note('prefetch-abort', { key: 'prefetch' });
  }

  function pump(): void {
    while (true) {
      const expired = expiredJobs(fly, Date.now());
      fly = fly.filter(job => !expired.includes(job));
      for (const job of expired.reverse()) job.controller.abort();

      if (busy() >= PLACES) return;
      const next = chooseNext(wait, fly, busy());
      if (!next) return;
      if (!mayEnter(next, busy())) {
        return note('hold-fly', { fly: fly.length, live: busy(), key: 'hold-fly' });
      }
      admit(next);
    }
  }

  function admit(job: Job): void {
    wait = wait.filter(other => other !== job);
    job.admitted = Date.now();
    job.waitMs = job.admitted - job.born;
    if (job.waitMs > LONG_WAIT_MS) report(job, 'wait', { ms: 0 });
    fly.push(job);
    attempt(job, true);
  }

  function attempt(job: Job, mayRetry: boolean): void {
    const { signal } = job.controller;
    let answer: unknown;
    try {
      answer = job.start(signal);
    } catch (error) {
      return settle(job, () => job.reject(error));
    }
    // A request that ignores its signal must not hold the place of one that was cancelled.
    const cancelled = new Promise((_, reject) => {
      if (signal.aborted) reject(abortError());
      else signal.addEventListener('abort', () => reject(abortError()), { once: true });
    });
    Promise.race([answer, cancelled]).then(
      data => settle(job, () => job.resolve(data)),
      (error: Error & { code?: string }) => {
        const gaveUp = signal.aborted || isAbort(error);
        if (mayRetry && !gaveUp && error?.code !== 'AUTH_TIMEOUT') return attempt(job, false);
        reportFailure(job, gaveUp ? 'abort' : /timeout/i.test(error?.message) ? 'timeout' : 'http', error);
        settle(job, () => job.reject(error ?? new Error('http')));
      },
    );
  }

  function settle(job: Job, answer: () => void): void {
    fly = fly.filter(other => other !== job);
    if (known.get(job.key) === job) known.delete(job.key);
    answer();
    pump();
  }

  /** A waiting job fails at once; one in flight fails as soon as its signal is heard. */
  function cancel(job: Job): void {
    if (!wait.includes(job)) return job.controller.abort();
    wait = wait.filter(other => other !== job);
    if (known.get(job.key) === job) known.delete(job.key);
    reportFailure(job, 'abort', abortError());
    job.reject(abortError());
  }

  function release(scope: string): void {
    if (!scope) return;
    const waiting = jobsOfScope(wait, scope);
    const flying = jobsOfScope(fly, scope);
    [...waiting, ...flying].forEach(cancel);
    if (waiting.length + flying.length) {
      const key = `rel-${waiting.length}-${flying.length}`;
      const counts = { ms: 0, waitMs: 0, pri: -1, fly: fly.length };
      probe('net.sched', { reason: 'release', ...counts, scope: scope.slice(0, 24), key });
    }
    pump();
  }

  function report(job: Job, reason: string, more: object): void {
    const { waitMs, pri, scope, key } = job;
    const path = key.split('?')[0]!.slice(0, 80);
    const fields = { waitMs, pri, fly: fly.length, scope: scope.slice(0, 24), key: path };
    probe('net.sched', { reason, ...fields, ...more });
  }

  function reportFailure(job: Job, reason: string, error?: Error & { code?: string }): void {
    const ms = job.admitted ? Date.now() - job.admitted : 0;
    const code = String(error?.code ?? '');
    report(job, reason, { ms, err: (code || error?.message || '').slice(0, 40), authFailCode: code });
  }

  return {
    run,
    release,
    inflight: url => (url && [...known.keys()].some(key => key.includes(url)) ? 1 : 0),
    setFocus(scope) {
      focusScope = scope ?? '';
    },
    focus: () => focusScope,
    pump,
  };
}

function createJob(key: string, pri: Priority, start: Start, scope: string): Job {
  let resolve!: Job['resolve'];
  let reject!: Job['reject'];
  const promise = new Promise((onAnswer, onFailure) => {
    resolve = onAnswer;
    reject = onFailure;
  });
  // Background jobs often have nobody who listens, and a failure is reported here already.
  promise.catch(() => {});
  const controller = new AbortController();
  const now = Date.now();
  return { key, pri, scope, start, born: now, admitted: 0, waitMs: 0, controller, promise, resolve, reject };
}

/** Decisions of the lane that are worth counting, not keeping. */
function note(reason: string, fields: object): void {
  probe('net.sched', { reason, persist: false, ...fields });
}

export function installFetchLane(): void {
  const lane = createFetchLane();
  window.LmrFetchLane = lane;
  window.LmrShellDoor!.register('shell.fetchLane', lane);
}
