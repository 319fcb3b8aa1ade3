/** Whether the fog runs smoothly, comes back after a sheet, and stays away where it doesn't belong. */
import { flag, probe } from '../../kernel/probe';
import { currentFullModeId, nativeModeSpec, nativeUsesFog, type Report } from '../screen/screen-reads';
import type { ScreenState } from '../screen/screen-state';
import { check, each } from './check-frame';

/**
 * Judges the fog from reports the screen gives of itself and writes what it finds as probes. The
 * three checks handed out share one ScreenState and ask for the 'fog' reading, but differ in when
 * they apply: two want a fog mode, the third a mode whose bg is 'none'. The frame check may read
 * again while its figures aren't ready, the other two don't.
 */
const READS = 3;
const READ_AGAIN_MS = 800;
/** Fewer gaps between frames say nothing. */
const LEAST_GAPS = 9;

/**
 * Any one of the three signs is enough, so a GL layer still hanging in the overlay counts as fog
 * even with both flags off.
 */
export const showsFog = ({ on, text }: Report) =>
  on('fogShown') || on('glOn') || text('glParent') === 'overlay';

function judgeFrames({ n, text, flags, texts, numbers }: Report): void {
  const gaps = { n: n('fogJankN'), over: n('fogJankOver'), maxGap: n('fogJankMax'), p95: n('fogJankP95') };
  if (gaps.n < LEAST_GAPS) return;
  const isJank = gaps.p95 > 33 || gaps.maxGap > 50 || gaps.over > 8;
  const cover = text('fogCover');
  // Jank outranks a cover: with p95 at 20, maxGap at 60 and a cover named, the key is 'jank', and
  // the cover is still told by fogCover.
  const key = isJank ? 'jank' : cover ? 'cover' : 'ok';
  probe('native-fog.jank', {
    reason: key === 'cover' ? `cover-${cover.slice(0, 24)}` : key,
    key,
    ...gaps,
    persist: key !== 'ok' || n('fogGap') > 40 || n('fogGapRaw') > 80,
    coverSlot: flag(cover === 'slot'),
    coverOpaque: flag(cover.startsWith('opaque:')),
    ...flags('pageBgOn scrimOn winOpaque webAbove glReady glOn'),
    ...texts('fogCover overlayBg glParent fogHex coverHex'),
    ...numbers(
      `overlayVis fogWebGone fogGap fogGapRaw fogMs fogShown fogRun fogIndex fogVisW fogVisH fogBoxW
      fogBoxH slotW slotH glW glH fogAlpha`,
      -1,
    ),
  });
}

export function fogBackgroundChecks(env: ScreenState) {
  const inFog = { when: () => nativeUsesFog(), read: 'fog' } as const;

  // A report without the fogJankReady field ends it; one where the field is there but off asks
  // again. Counting from 1, that gives at most three reads, the second and third after 800 ms.
  function settleNativeFogJankAccept(reads = 1): void {
    check(env, { ...inFog, ms: reads > 1 ? READ_AGAIN_MS : 0 }, report => {
      if (!report.on('showing') || !report.has('fogJankReady')) return;
      if (report.on('fogJankReady')) judgeFrames(report);
      else if (reads < READS) settleNativeFogJankAccept(reads + 1);
    });
  }

  return {
    settleNativeFogJankAccept,
    settleNativeFogAfterSheetAccept: (): void =>
      check(env, { ...inFog, frames: 2 }, ({ on, numbers, text }) => {
        const facts = { ...numbers('glOn fogShown fogRun'), parent: text('glParent') };
        each('native-gl.bg', [[!on('glOn') || !on('fogShown'), 'sheet-black']], facts);
      }),
    // The fog of the mode before goes only after the new one has been sent.
    settleNativeBgApplyAccept: (): void =>
      check(env, { when: () => nativeModeSpec().bg === 'none', frames: 2, read: 'fog' }, report => {
        const facts = {
          modeId: currentFullModeId(),
          ...report.numbers('fogShown glOn'),
          ...report.texts('glParent bgKind'),
        };
        each('native-bg.apply', [[showsFog(report), 'fog-on-cream', 'cream']], facts);
      }),
  };
}
