import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { freshModel, type Model } from '../../../dev/shell/screen/model';
import { chromeReport, lyricsReport } from '../../../dev/shell/screen/reports';
import { html, toElement } from '../../kernel/html';
import type { Loose, ScreenTrack } from '../../kernel/native-bridge';
import { nativeModeSpec } from '../../player-shell/mode/mode-spec';
import { packNativeSpec } from '../screen/mode-table';
import { readReport } from '../screen/screen-reads';
import { env, setScreenPhase } from '../screen/screen-state';
import { createChecks, type ScreenChecks } from './checks';

/**
 * The trackId is the same here, in TRACK and in the call under keys, so that sound, cues and check
 * speak of one work.
 */
const SOUND = { trackId: '1', playing: true, currentTime: 1 };
const CUE = {
  start: 0,
  end: 9,
  text: '床前明月光',
  meta: false,
  py: '',
  yi: '',
  align: 'center',
  breakLines: [],
};
const TRACK = { trackId: '1', timed: true, hasPinyin: true, cues: [CUE] } as unknown as ScreenTrack;
/**
 * A spec for the id fire, which the stubbed registry below hands out. Its gl background is what
 * leads settleBackground to the fire judge.
 */
const FIRE = { ...nativeModeSpec('starfield'), bg: 'gl' };

type Run = (checks: ScreenChecks, mode: string, report: Loose) => void;

/** What the checks record of the stand-in's screen in that mode, with some of its report overruled. */
async function recorded(setting: string, run: Run, overruled: Loose | Error): Promise<string[]> {
  // The first word is the mode, the others are marks: 'cloud land locked' gives the mode cloud,
  // turned and locked. Besides those two, only long and follow change the model.
  const [mode, ...marks] = setting.split(' ') as [string, ...string[]];
  const seen: string[] = [];
  const accept = (name: string, { reason }: Loose) => seen.push(`${name} ${reason}`);
  // The report is made when a check reads it, not here: model is declared further down and could
  // not be used yet. The overruled fields are spread last so that they win, and an Error turns
  // every read into a rejected promise.
  const answer = (make: () => Loose) => async () => {
    if (overruled instanceof Error) throw overruled;
    return { ...make(), ...overruled };
  };
  const LumoraPlayerUi = {
    getChromeState: answer(() => chromeReport(model, SOUND)),
    getLyricsState: answer(() => lyricsReport(model, SOUND)),
    getQueueState: answer(() => ({ count: 3 })),
  };
  vi.stubGlobal('LumoraBridge', { plugins: { LumoraPlayerUi } });
  // Both ways of recording end in the same list. The random page calls the door's part directly,
  // and the stub gives that same accept for whatever part is asked.
  vi.stubGlobal('LumoraCrashLog', { accept });
  vi.stubGlobal('LmrRandomRoomDoor', { part: () => ({ accept }) });
  vi.stubGlobal('LmrPlayerModeRegistry', {
    nativeModeSpec: (id: string) => (id === 'fire' ? FIRE : nativeModeSpec(id)),
  });
  vi.stubGlobal('LmrFullPlayerView', { active: { getModeId: () => mode } });
  vi.stubGlobal('LmrPlayerCore', {
    getCore: () => ({ getState: () => ({ track: { id: 1, yuanwen: CUE.text } }) }),
  });
  const spec = packNativeSpec(mode);
  const model: Model = {
    ...freshModel(),
    showing: true,
    track: TRACK,
    modeId: mode,
    specs: { [mode]: spec },
    scenicUrl: '1.jpg',
    pinyin: true,
    rotated: marks.includes('land'),
    locked: marks.includes('locked'),
    lockShown: !marks.includes('locked'),
    layout: marks.includes('long') ? 'long' : 'short',
    fogHex: spec.bg === 'fog' ? '#336699' : null,
    actions: { commentCount: 120, followRead: marks.includes('follow') },
  };
  // A shallow copy, so that the two fields set here do not change the env which all cases import.
  const state = {
    ...env,
    nativeFakeLandscape: model.rotated,
    nativeActionChrome: { favorited: true },
  };
  // Has to come before the run, since check asks at once whether the screen is open and otherwise
  // ends without a record.
  setScreenPhase('open');
  // The pushing of lyrics is noted in the same list, which lets a table row expect it like any
  // record.
  const checks = createChecks(state, () => seen.push('lyrics pushed'));
  // Some checks are handed a report and do not read one, so it is merged here as well. Spreading
  // an Error adds no message, as that property is not enumerable.
  run(checks, mode, { ...chromeReport(model, SOUND), ...lyricsReport(model, SOUND), ...overruled });
  // Moves the fake clock through every wait and lets the promises between them settle. Without it
  // the list would be returned before any judge that follows a pause had run.
  await vi.runAllTimersAsync();
  return seen;
}

// Only these three are replaced, so Date keeps the real time.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame'] }));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * With satisfies every entry is checked as a Run while the names stay known, so a table row naming
 * a check that is not here fails to compile. A plain Record annotation would widen the names to
 * string.
 */
const RUNS = {
  background: (checks, mode) => checks.settleBackground(mode),
  scene: checks => checks.settleNativeCloudSceneAccept(),
  chrome: checks => checks.settleNativeCloudChromeAccept(),
  jank: checks => checks.settleNativeFogJankAccept(),
  afterSheet: checks => checks.settleNativeFogAfterSheetAccept(),
  noFog: checks => checks.settleNativeBgApplyAccept(),
  turned: checks => checks.settleNativeOrientFogAccept(),
  minimal: checks => checks.settleNativeChromeMinimalAccept(),
  split: checks => checks.settleNativeChromeSplitAccept('short'),
  seek: checks => checks.settleNativeSeekColorAccept(),
  badge: checks => checks.settleNativeCommentBadgeAccept(),
  follow: checks => checks.settleFollowChromeAccept(),
  queue: checks => checks.settleNativeQueueAccept({ queueJson: '', queueIndex: 0, count: 3 }),
  lock: checks => checks.settleNativeLockHideAccept(),
  toggle: checks => checks.settleNativeToggleAccept(true, false),
  view: checks => checks.settleClassicView(),
  viewToggle: checks => checks.settleViewToggle('short', 'long'),
  sheetOut: checks => checks.settleSheetOut(),
  release: checks => checks.settleNativeSheetReleaseAccept(),
  // This one and random pass on the merged report, because their checks judge what the caller has
  // already read.
  keys: (checks, _, report) => checks.settleNativeChromeAccept('1', TRACK, readReport(report)),
  sheet: checks => checks.settleNativeSheetAccept('share'),
  random: (checks, _, report) => checks.settleRandomPageAccept(readReport(report)),
} satisfies Record<string, Run>;

const JANKY = { fogJankReady: true, fogJankN: 9, fogJankP95: 34 };

// Each row holds the check, the setting, what is overruled, and the record it must cause. An Error
// in the third place stands for reads that fail.
test.each<[keyof typeof RUNS, string, Loose | Error, string]>([
  ['background', 'color', { yiWt: 600 }, 'native-skin.bg yi-not-700'],
  ['background', 'image', { scenicUrl: '', scenicPrime: '1.jpg' }, 'native-skin.bg scenic-pending'],
  ['background', 'starfield', { starN: 0 }, 'native-skin.bg star-missing'],
  ['background', 'wave', { lyricInk: 'ffffff' }, 'native-skin.bg ink-not-black'],
  ['background', 'fire', { fireRightGrow: 114 }, 'native-skin.bg fire-right-not-15'],
  ['scene', 'cloud', { fogHex: 'bbc7a4' }, 'native-gl.bg stock-green'],
  ['scene', 'cloud', { fogMs: '20' }, 'native-fog.frame draw-over-budget'],
  ['scene', 'cloud', { fogShader: 'surge', lyricStroke: 0 }, 'native-lyrics.stroke no-stroke'],
  ['scene', 'random', { lyricsCount: 0 }, 'lyrics pushed'],
  ['scene', 'cloud', new Error('gone'), 'native-cloud.chrome call-failed'],
  [
    'chrome',
    'cloud long',
    { screenH: 2000, playGY: 1700, playH: 100 },
    'native-cloud.chrome long-fab-raised',
  ],
  ['chrome', 'cloud', { searchIcon: 'lens' }, 'native-icon.src search-not-se3'],
  ['jank', 'cloud', JANKY, 'native-fog.jank jank'],
  ['afterSheet', 'cloud', { fogShown: 0 }, 'native-gl.bg sheet-black'],
  ['noFog', 'minimal', { glParent: 'overlay' }, 'native-bg.apply fog-on-cream'],
  ['turned', 'cloud land', { playH: 100 }, 'native-orient.fab clip'],
  [
    'turned',
    'cloud land',
    { orientBox: '0,0,10,10', orientVisBox: '10,0,20,10' },
    'native-orient.box box-mismatch',
  ],
  ['turned', 'cloud land', { fogLand: 0 }, 'native-orient.fog still-portrait'],
  ['minimal', 'minimal', { titleGY: 100, closeGY: 117 }, 'native-chrome.minimal title-not-close'],
  [
    'minimal',
    'minimal',
    { sleepOn: 1, sleepLabel: '9:00', sleepInk: 'C8C8C8' },
    'native-chrome.minimal sleep-ink',
  ],
  [
    'split',
    'cloud',
    { transportPlayH: 60, skipBoxH: 44, loopBoxH: 48 },
    'native-chrome.split transport-size',
  ],
  ['split', 'wave long', { screenH: 2000, navB: 100 }, 'native-chrome.sleep pad-miss'],
  ['seek', 'minimal', { seekFill: '#8a8075' }, 'native-seek.color cream-hex'],
  ['seek', 'image', { seekTrack: 'FFFFFF' }, 'native-seek.color skin-not-table'],
  ['seek', 'cloud', { seekFill: '112233', coverHex: '#445566' }, 'native-seek.color themed-not-raw'],
  ['seek', 'color follow', { followExitKind: '' }, 'follow-read.off exit-btn-missing'],
  ['badge', 'color', { commentBadgeText: '120' }, 'native-chrome.comment badge-text'],
  ['badge', 'color', { favTint: 'red' }, 'native-chrome.fav fav-tinted'],
  ['follow', 'color follow', { cloudSleepVis: 1 }, 'follow-read.sleep sleep-on-follow'],
  ['queue', 'color', { count: '0' }, 'native-queue.open java-empty'],
  ['lock', 'cloud long locked', { lockShown: 1 }, 'native-lock.hide still-shown'],
  ['lock', 'cloud land locked', { scrollVis: 8 }, 'native-lock.lyrics lyric-gone'],
  ['toggle', 'color', { pinyinShown: false }, 'native-lyrics.toggle py-empty'],
  ['toggle', 'cloud', { pyNeed: 4, pyHave: 5 }, 'native-lyrics.toggle py-misalign'],
  ['view', 'color long', { vinylVis: 1 }, 'native-lyrics.view vinyl-on-long'],
  ['viewToggle', 'cloud long', { visibleLyrics: 0 }, 'native-lyrics.view vanished'],
  ['sheetOut', 'color', { fogRun: 1 }, 'native-sheet.out fog-stuck'],
  ['release', 'color', { webAbove: 1 }, 'native-sheet.release web-above'],
  ['keys', 'color', { pyVisible: false }, 'native-lyrics.chrome buttons-gone'],
  ['random', 'random', { rPlayW: 63 }, 'random.page ui-miss'],
])('%s in %s: %o is recorded as "%s", a sound report is not', async (name, setting, bad, record) => {
  // The expected record only has to be among those seen, as one run may leave several.
  expect(await recorded(setting, RUNS[name], bad)).toContain(record);
  const healthy = await recorded(setting, RUNS[name], {});
  // Harmless are reasons that end in ok, such as color-ok, and the plain words tick, visible and
  // native. Anything else fails the case, even 'lyrics pushed', so a sound report must not trigger
  // a push either.
  expect(healthy.filter(seen => !/ (\S*ok|tick|visible|native)$/.test(seen))).toEqual([]);
});

test('a report that cannot be read troubles nobody', async () => {
  for (const name of ['jank', 'release', 'badge', 'lock'] as const) {
    const seen = await recorded('cloud', RUNS[name], new Error('gone'));
    // Stricter than the table above: after a failed read not even an ok may be recorded, only a
    // tick.
    expect(seen.filter(record => !record.endsWith(' tick'))).toEqual([]);
  }
});

test.each<[keyof typeof RUNS, string, string]>([
  ['sheet', '#panel-home { visibility: visible !important }', 'native-sheet.open sheet-home-flash'],
  ['sheet', 'html { background: white !important }', 'native-sheet.open sheet-page-fill'],
  ['sheet', '#full-player-dim { background: black }', 'native-sheet.open sheet-dim'],
  ['sheet', '#full-player-dim { pointer-events: none }', 'native-sheet.open mask-dead'],
  ['sheetOut', '.topbar { visibility: hidden }', 'native-ui.sheet-out topbar-hidden'],
])('%s: a page with %s is recorded as "%s"', async (name, fault, record) => {
  // The page starts out sound: no fill on html and the home panel hidden. Its style element must
  // stay the first child, since the fault is added there.
  const page = toElement(html`<div><style>html { background: none !important }</style>
    <p class="topbar"></p><p id="panel-home" style="visibility: hidden"></p>
    <p id="full-share-sheet"></p><p id="full-player-dim"></p></div>`);
  document.body.append(page);
  // Registered before the first expectation, so the page is removed even when one fails and cannot
  // disturb the next case.
  onTestFinished(() => page.remove());
  // The same report is used with and without the fault, so only the added style can account for
  // the record.
  expect(await recorded('color', RUNS[name], { webAbove: 1 })).not.toContain(record);
  // Text added to the style element takes effect as a later rule. That is how the white html fill
  // beats the earlier none, both being !important; the panel's fault needs !important to beat an
  // inline style.
  page.firstElementChild!.append(fault);
  expect(await recorded('color', RUNS[name], { webAbove: 1 })).toContain(record);
});
