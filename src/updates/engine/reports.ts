/*
 * Sends the probes about update steps. createReports binds the kind of install once, and its
 * methods add that to what they send. They share a set of keys already sent: skipped and files
 * consult it, while archive sends at each call. reportOtaStep keeps no state, and skipped goes
 * through it.
 */
import { flag, probe } from '../../kernel/probe';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import type { InstallKind } from './install-stamp';

export type Reports = ReturnType<typeof createReports>;

export function reportOtaStep(name: string, reason: string, since: number, fields: ProbeExtra): void {
  // A start time of 0 means that nothing was timed, and ms is then 0 as well.
  const ms = since && Date.now() - since;
  probe(name, { reason, ms, pack: '', via: '', ok: flag(reason === 'ok'), key: name, ...fields });
}

/** The probes that name the kind of install. A check comes every two minutes, so most are sent once a page. */
export function createReports(install: InstallKind) {
  const sent = new Set<string>();
  const isFirst = (key: string) => !sent.has(key) && Boolean(sent.add(key));
  return {
    shellCode: install.code,
    skipped(via: string, fields: ProbeExtra): void {
      const none = { pack: 'none', via, ossN: 0, ftpN: 0, n: 0, key: `skip-${via}` };
      if (isFirst(none.key)) reportOtaStep('ota.pack.dl', 'skip', 0, { ...none, ...install, ...fields });
    },
    archive(reason: string, rev: string, fields: ProbeExtra): void {
      probe('ota.oss.zip', { reason, rev, chain: 'zip', key: `zip-${reason}-${rev}`, ...install, ...fields });
    },
    files(reason: string, rev: string, fresh: 0 | 1, ms: number): void {
      const chain = fresh ? 'seed' : 'dir';
      // The key leaves out the revision, so a second revision with the same chain and reason is
      // not reported by this instance.
      if (!isFirst(`${chain}-${reason}`)) return;
      probe('ota.oss.seed', { reason, rev, ms, chain, fresh, key: `seed-${chain}-${rev}`, ...install });
    },
  };
}
