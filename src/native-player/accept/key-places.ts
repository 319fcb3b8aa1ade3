/** Logs where the page's buttons for reading along are. */
import { painted } from '../../kernel/painted';
import { flag, probe } from '../../kernel/probe';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';

declare global {
  interface Window {
    /** Comes with the last script list. */
    LmrRepairDanRound?: typeof keyPlaces;
  }
}

/** Measuring within a tap would lay the page out once more. */
async function boxOf(key: HTMLElement): Promise<[width: number, top: number]> {
  await painted();
  const { width, top } = key.getBoundingClientRect();
  return [Math.round(width), Math.round(top)];
}

const keyPlaces = {
  async noteFab(key: HTMLElement, facts: ProbeExtra): Promise<void> {
    const [fabW, fabT] = await boxOf(key);
    probe('follow-read.fab', { ...facts, fabV: flag(!key.hidden), fabW, fabT });
  },
  async noteSleep(key: HTMLElement, facts: ProbeExtra): Promise<void> {
    const [sleepW, sleepT] = await boxOf(key);
    probe('follow-read.sleep', { ...facts, sleepW, sleepT });
  },
};

export function installKeyPlaces(): void {
  window.LmrRepairDanRound = keyPlaces;
}
