import { buildSettings } from '../build-settings';
import { EMPTY_PICTURE } from '../empty-picture';
import { isNativeApp } from '../native-bridge';
import { createPartRegistry } from '../part-registry';
import { captureFaults } from './crash-capture';
import { createCrashFacts } from './crash-facts';
import { type CrashReport, enrich } from './crash-item';
import { createCrashOutbox } from './crash-outbox';
import { createCrashServer } from './crash-server';
import { createCrashServerSwitch } from './crash-server-switch';
import { createProbeChannel, type ProbeChannel } from './probe-channel';
import { runStartProbes } from './start-probes';

/**
 * Brings faults of the page to the people who can mend them. It runs before all other modules,
 * which register here what it needs to know of them.
 */
export interface CrashLog extends ProbeChannel {
  /** Keeps a row and uploads it soon. Never throws. */
  persist(report: CrashReport): void;
  capture(report: CrashReport): void;
  flush(): void;
  register(name: string, value: unknown): void;
  part(name: string): unknown;
}

declare global {
  interface Window {
    LumoraCrashLog?: CrashLog;
    /** For images that have no source yet. */
    LMR_IMG_PIXEL?: string;
  }
}

const START_PROBES_MS = 2000;

export function installCrashLog(): void {
  window.LMR_IMG_PIXEL = EMPTY_PICTURE;
  const parts = createPartRegistry();
  const facts = createCrashFacts(parts);
  const server = createCrashServer(parts, buildSettings.apiBase);
  const complete = (report: CrashReport) => enrich(report, facts);
  const gate = createCrashServerSwitch(server, () =>
    probes.accept('crash.obs.gate', { reason: 'http', via: 'js', http: 1, empty: 0, failOpen: 1 }),
  );
  const outbox = createCrashOutbox(complete, server, gate);
  const probes = createProbeChannel(parts, facts, server, complete, outbox.persist);

  captureFaults(outbox.persist);
  outbox.scheduleFlush();
  if (isNativeApp()) setTimeout(() => runStartProbes(probes.accept, parts), START_PROBES_MS);

  window.LumoraCrashLog = {
    ...probes,
    persist: outbox.persist,
    capture: outbox.persist,
    flush: () => void outbox.flush(),
    register: (name, value) => {
      if (name) parts.register(name, value);
    },
    part: name => parts.part(name) || null,
  };
}
