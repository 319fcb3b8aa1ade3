import { isPlainObject } from '../is-plain-object';
import type { PartRegistry } from '../part-registry';
import { readJson, writeJson } from '../storage/storage';
import { type CrashFacts, known } from './crash-facts';
import { type CrashItem, type CrashReport, type Extra, MESSAGE_LIMIT, mask } from './crash-item';
import type { CrashServer } from './crash-server';
import { isNoise } from './probe-noise';

export interface ProbeChannel {
  accept(probe: string, extra?: ProbeExtra): void;
  acceptSampleSkip(probe: string, reason: string): boolean;
}

export interface ProbeExtra {
  /** The outcome. It decides whether the probe is kept. */
  reason?: string;
  /** Names the spot or case within the probe. */
  key?: string | number;
  /** The path that led there. */
  via?: string;
  [field: string]: unknown;
}

declare global {
  interface Window {
    /** When the last sign of use was written. */
    __lmrActivePing?: number;
  }
}

const ACTIVE_MS = 60_000;
const SAMPLE_KEY = 'lmr_accept_sample_v1';
const SAMPLE_MS = 6 * 3_600_000;
const SAMPLE_KEPT_MS = 12 * 3_600_000;
/** Outcomes that leave no trace at all, compared as written. */
const DROPPED = ['stale-prefetch-abort', 'guest-login', 'login-required'];

/** True when the same outcome was let through less than six hours ago. */
function acceptSampleSkip(probe: string, reason: string): boolean {
  const key = `${probe}:${reason}`;
  const now = Date.now();
  const times = readJson<Record<string, number>>(SAMPLE_KEY, {}, isPlainObject);
  if (times[key] && now - times[key] < SAMPLE_MS) return true;
  const recent = Object.entries(times).filter(([, at]) => now - at < SAMPLE_KEPT_MS);
  writeJson(SAMPLE_KEY, { ...Object.fromEntries(recent), [key]: now });
  return false;
}

export function createProbeChannel(
  parts: PartRegistry,
  facts: CrashFacts,
  server: CrashServer,
  enrich: (report: CrashReport) => CrashItem,
  persist: (report: CrashReport) => void,
): ProbeChannel {
  function addVersions(extra: Extra): void {
    facts.addCrumbs(extra);
    extra.apk = known(extra.apk) ? extra.apk : facts.appVersion();
    extra.ota = known(extra.ota) ? extra.ota : facts.otaRevision();
    extra.apkMiss = extra.apk ? 0 : 1;
    extra.otaMiss = extra.ota ? 0 : 1;
    extra.boot = known(parts.part('native.pageBootRev'));
    extra.bootMiss = extra.boot ? 0 : 1;
  }

  function noteUse(): void {
    if (Date.now() - (window.__lmrActivePing ?? 0) < ACTIVE_MS) return;
    window.__lmrActivePing = Date.now();
    persist({ source: 'console', level: 'warn', message: '[active]', extra: { via: 'active' } });
  }

  /** Failures of reciting along have an endpoint of their own; the outbox is their second way. */
  function reportFollowRead(probe: string, extra: Extra, report: CrashReport): void {
    const { page_url, app_version, ota_revision, android_release, device, native_engine } = enrich(report);
    const phone = { page_url, app_version, ota_revision, android_release, device, native_engine };
    const send = async () =>
      window.fetch(server.url('api/follow-read/probe.php'), {
        method: 'POST',
        credentials: 'include',
        keepalive: true,
        headers: server.headers(),
        body: JSON.stringify({ probe, extra: mask(extra), ...phone }),
      });
    send().then(
      // Unread, an answer keeps its request open for as long as the page lives.
      answer => answer.text().catch(() => {}),
      () => persist(report),
    );
  }

  return {
    acceptSampleSkip,
    accept(probeId, given) {
      const extra: Extra = isPlainObject(given) ? given : {};
      addVersions(extra);
      const probe = String(probeId ?? '').trim();
      if (!probe) return;
      const reason = String(extra.reason || 'fail');
      extra.reason = reason;
      if (DROPPED.includes(reason)) return;
      if (isNoise(reason)) return noteUse();

      const { trackId } = extra;
      const track = trackId === undefined || trackId === null || trackId === '' ? '' : ` track=${trackId}`;
      const message = `[accept] ${probe} ${reason}${track}`.slice(0, MESSAGE_LIMIT);
      const report = { source: 'accept', level: 'error', message, extra };
      if (probe.startsWith('follow-read.')) reportFollowRead(probe, extra, report);
      else persist(report);
    },
  };
}
