/** Which request goes next, which waits, and which gives way. Nothing here changes a job. */
import { decoded } from '../kernel/text/decoded';
import { RANDOM_POOL } from './fetch-abort';

export type Priority = 0 | 1 | 2;
export type Start<T = unknown> = (signal: AbortSignal) => T | Promise<T>;

export interface Job {
  /** The request's address; equal addresses share one job. */
  key: string;
  pri: Priority;
  /** The page or area that owns the request. */
  scope: string;
  start: Start;
  born: number;
  /** Time of admission, 0 while the job waits. */
  admitted: number;
  waitMs: number;
  controller: AbortController;
  promise: Promise<unknown>;
  resolve(answer: unknown): void;
  reject(error: unknown): void;
}

/** Requests that run at the same time, those of the page in view included. */
export const PLACES = 4;
const PAGE_LIMIT_MS = 12_000;

const isPool = (key: string) => key.includes(RANDOM_POOL);
const isBackground = (job: Job) => job.pri === 0 || job.scope === 'prefetch';

/** The work that an address names, by its parameter "id" or else "ypf_id". */
export function workOf(key: string): string {
  const query = key.split('?')[1] || key;
  const value = (name: string) => decoded(new RegExp(`(?:^|&)${name}=([^&]*)`).exec(query)?.[1] ?? '');
  return value('id') || value('ypf_id');
}

/** One place always stays free for what the user has just asked for. */
export function mayEnter(job: Job, busy: number): boolean {
  return busy < (job.pri === 2 ? PLACES : PLACES - 1);
}

/** The most urgent job, then the oldest; no scope takes a third place while another scope waits. */
export function chooseNext(wait: readonly Job[], fly: readonly Job[], busy: number): Job | undefined {
  const urgent = wait.some(job => job.pri === 2);
  const crowded = ({ scope }: Job) =>
    scope !== '' &&
    fly.filter(job => job.scope === scope).length >= 2 &&
    wait.some(job => job.scope !== scope);
  return wait
    .filter(job => !(urgent && !mayEnter(job, busy)) && !crowded(job))
    .reduce<Job | undefined>((best, job) => (best && best.pri >= job.pri ? best : job), undefined);
}

/** After quick taps on other works: the jobs that nobody waits for any more, the newest first. */
export function staleJobs(jobs: readonly Job[], { key, scope }: Pick<Job, 'key' | 'scope'>): Job[] {
  const work = workOf(key);
  if (!work) return [];
  const isRival = (job: Job) =>
    scope === 'play' ? job.scope === 'play' : job.scope !== 'play' && isBackground(job);
  return jobs.filter(job => isRival(job) && workOf(job.key) !== work && !isPool(job.key)).reverse();
}

/** The background job that makes room for an urgent one. */
export function jobToGiveWay(fly: readonly Job[], key: string): Job | undefined {
  const work = workOf(key);
  return fly.find(
    job =>
      isBackground(job) &&
      !(isPool(job.key) && isPool(key)) &&
      !(work && workOf(job.key) === work) &&
      !window.LmrLyricNextPrefetch?.keepUrl(job.key),
  );
}

export function jobsOfScope(jobs: readonly Job[], scope: string): Job[] {
  return jobs.filter(job => job.scope === scope && !isPool(job.key)).reverse();
}

/** Requests of pages that have run for too long. Playing and prefetching bring a limit of their own. */
export function expiredJobs(fly: readonly Job[], now: number): Job[] {
  return fly.filter(
    ({ scope, admitted }) => scope !== 'play' && scope !== 'prefetch' && now - admitted >= PAGE_LIMIT_MS,
  );
}
