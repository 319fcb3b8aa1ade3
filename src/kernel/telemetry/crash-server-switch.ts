import { runSoon } from '../run-soon';
import { readText, writeText } from '../storage/storage';
import type { CrashServer } from './crash-server';

/** The server's switch for the whole crash log. Until an answer says otherwise it counts as on. */
export interface CrashServerSwitch {
  /** Answers with what is known now, and has the server asked again soon. */
  open(): boolean;
}

const KEY = 'lmr_obs_gate_v1';
const OFF: unknown[] = [false, 0, '0', 'off'];

function wantsRows(answer: unknown): boolean {
  const { success, enabled } = (answer ?? {}) as { success?: unknown; enabled?: unknown };
  return success === false || !OFF.includes(enabled);
}

export function createCrashServerSwitch(server: CrashServer, reportFailure: () => void): CrashServerSwitch {
  let on = readText(KEY) !== '0';
  let asking = false;
  let failureTold = false;

  async function ask(): Promise<void> {
    if (asking) return;
    asking = true;
    try {
      const response = await window.fetch(server.url('api/crash-log.php?view=obs_gate'), {
        credentials: 'include',
        headers: server.headers(),
      });
      if (!response.ok) throw new Error(`HTTP ${response.status}`);
      on = wantsRows(await response.json());
      writeText(KEY, on ? '1' : '0');
    } catch {
      if (!failureTold) {
        failureTold = true;
        reportFailure();
      }
    } finally {
      asking = false;
    }
  }

  const askSoon = runSoon(ask);
  return {
    open() {
      askSoon();
      return on;
    },
  };
}
