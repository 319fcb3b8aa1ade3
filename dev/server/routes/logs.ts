/*
 * Collects crash reports, probes and events into three stored lists, without asking for a sign-in,
 * and lets the owner read them all. Each write goes through `keep`, which caps its list.
 */
import { isOwner } from '../accounts';
import { Refusal } from '../exchange';
import type { Server } from '../server';

const KEPT = 2000;

/** What the app reports about itself. /dev/reports shows the newest to the owner. */
export function logRoutes({ on, store }: Server): void {
  const reports = store.part('reports', () => ({
    crash: [] as object[],
    probes: [] as object[],
    events: [] as object[],
  }));
  const keep = (list: object[], rows: object[]) => {
    list.push(...rows);
    // Drops the oldest from the front: 2003 rows lose 3. Below the cap the number is negative,
    // which `splice` takes as 0. Changing the array in place keeps `reports` pointing at it.
    list.splice(0, list.length - KEPT);
    return { success: true };
  };

  on.post('api/crash-log.php', ({ body }) => keep(reports.crash, body.records('items')));
  on.get('api/crash-log.php', () => ({ success: true, enabled: true }));
  on.post('api/follow-read/probe.php', ({ body }) => keep(reports.probes, [body.all]));
  on.post('api/log-user-event.php', ({ body }) => keep(reports.events, [body.all]));
  on.get('dev/reports', ({ needUser }) => {
    if (!isOwner(needUser())) throw new Refusal('没有权限');
    return reports;
  });
}
