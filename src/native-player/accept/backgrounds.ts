/** A while after a mode has been put up: does the screen draw what the mode asks for? */
import { flag } from '../../kernel/probe';
import {
  currentFullModeId,
  nativeChromeLayoutAndLyrics,
  nativeModeSpec,
  type Report,
} from '../screen/screen-reads';
import type { ScreenState } from '../screen/screen-state';
import { allAbove, check, each, first, type Row } from './check-frame';

const SKIN = 'native-skin.bg';
/**
 * Both shell judges, colour and image, put these fields into their record through shellFacts,
 * whichever row was recorded.
 */
const SHELL_NUMBERS = `paperInk vinyl vinylVis lyricLong playVisH titleGY closeGY vinylTop lyricBottom actionsGY
  labelDx glowDx glowDy pyPair pyGap yiDy pairPad pyTopH`;
const SHELL_TEXTS = 'lyric chromeKind iconInk bodyFace pyFace align0 align1';

/**
 * Leaves exactly one record per report, since its second row holds whatever was read: starN 0
 * gives star-missing, starN 1 falls through to star-ok.
 */
function stars({ n, numbers, texts }: Report, id: string): void {
  const facts = {
    id,
    bg: 'stars',
    ...numbers('starN starReuse meteorOn meteorN nebulaA showerInt'),
    ...texts('seekTrack'),
  };
  first(
    SKIN,
    [
      [n('starN') < 1, 'star-missing'],
      [true, 'star-ok'],
    ],
    { ...facts, key: `${id}:stars:${n('starReuse')}` },
  );
}

/**
 * Has no closing row that holds regardless, unlike the other judges here, so a fire with every
 * number right and nothing reused leaves no record.
 */
function fire({ n, numbers, texts }: Report, id: string): void {
  const isLand = n('fireLand') === 1;
  const facts = {
    id,
    bg: 'gl',
    key: `${id}:fire:${n('fireReuse')}`,
    ...texts('seekTrack'),
    ...numbers(`fireDrawn fireReuse fireRise fireCoreY tongueFloor fireJag fireRightGrow fireLand fireLandW
      fireLandShift fireLandHMul fireLandY0 fireSurf fireOpaque fireWPct fireHPct flameN flameWide fireBed
      bedY0 bedFloor fireLeftPct sparkBorn`),
  };
  // Only the first row that holds is recorded, so a fire that was not drawn is reported as missing
  // and not by its shape. The four land rows count only while fireLand is 1. Reuse stands last and
  // shows up only when the shape is right.
  const shape: Row[] = [
    [n('fireDrawn') !== 1, 'fire-missing'],
    [n('fireRise') !== 1, 'fire-not-rise'],
    [n('fireCoreY') !== 1, 'fire-core-not-y'],
    [n('tongueFloor') !== 1, 'fire-core-float'],
    [n('fireJag') !== 1, 'fire-not-jag'],
    [n('fireRightGrow') !== 115, 'fire-right-not-15'],
    [isLand && n('fireLandW') !== 90, 'fire-land-w'],
    [isLand && n('fireLandShift') !== 10, 'fire-land-shift'],
    [isLand && n('fireLandHMul') !== 2, 'fire-land-h'],
    [isLand && n('fireLandY0') !== 10, 'fire-land-y0'],
    [n('fireReuse') === 1, 'fire-reuse'],
  ];
  first(SKIN, shape, facts);
  // These two can be true together and beside a wrong shape, so each row is tested for itself.
  // Their own keys replace the one in facts: for the id fire, sparkBorn 0 is recorded under
  // fire:spark.
  each(
    SKIN,
    [
      [n('fireOpaque') === 1, 'fire-opaque', `${id}:opaque`],
      [n('sparkBorn') < 1, 'spark-missing', `${id}:spark`],
    ],
    facts,
  );
}

function paper({ n, on, text, upper, numbers, texts }: Report, id: string): void {
  // An empty name in the report falls back to the one in the mode's spec, so the shuimo row then
  // judges the spec and not the screen.
  const bgAsset = text('bgAsset') || nativeModeSpec(id).extras.bgAsset;
  const barLight = flag(window.LmrStatusBar?.overlayLightIcons());
  // The asset is searched for a part of its name, while both inks must match in full. A lyricInk
  // of ffffff is raised to FFFFFF, differs from 111111 and gives ink-not-black.
  const rows: Row[] = [
    [!on('paperInk'), 'paper-off'],
    [!bgAsset.includes('shuimo'), 'no-shuimo'],
    [upper('lyricInk') !== '111111', 'ink-not-black'],
    [upper('lyricStrokeHex') !== 'FFFFFF', 'stroke-not-white'],
    [!on('xuanFace'), 'no-xuandong'],
    [barLight, 'bar-light'],
    [true, 'paper-ok'],
  ];
  const facts = {
    id,
    bg: 'gif',
    bgAsset,
    barLight,
    ...numbers('paperInk xuanFace'),
    ...texts('lyricInk lyricStrokeHex'),
  };
  first(SKIN, rows, { ...facts, key: `${id}:paper:${n('paperInk')}` });
}

/**
 * Shared by colour and image. A record out of sight is accepted while the long lyrics are on, but
 * vinyl itself must be on in either case.
 */
const recordRows = ({ on }: Report): Row[] => [
  [!on('vinyl'), 'vinyl-off'],
  [!on('vinylVis') && !on('lyricLong'), 'vinyl-hidden'],
];

/**
 * A position of 0 is taken as not measured, so the rows that compare two heights need both above
 * 0. With titleGY 100, a closeGY of 180 still passes and 181 gives title-not-header. Lyrics may
 * reach 24 past the actions before they count as too low.
 */
const placeRows = ({ n, on, text }: Report): Row[] => [
  [text('chromeLayout') !== 'short' && !on('playVisH') && !on('lyricLong'), 'play-hidden'],
  [allAbove(0, n('titleGY'), n('closeGY')) && Math.abs(n('titleGY') - n('closeGY')) > 80, 'title-not-header'],
  [allAbove(0, n('vinylTop'), n('titleGY')) && n('vinylTop') <= n('titleGY'), 'vinyl-over-title'],
  [on('actionsGY') && n('lyricBottom') > n('actionsGY') + 24 && !on('lyricLong'), 'lyric-past-cockpit'],
];

/**
 * The larger of the two offsets decides, whatever its sign: a glowDx of -9 is off centre, 8 is
 * not.
 */
const finishRows = ({ n, upper }: Report): Row[] => [
  [Math.max(Math.abs(n('glowDx')), Math.abs(n('glowDy'))) > 8, 'glow-off-center'],
  [upper('iconInk') !== 'FF111111', 'icon-not-black'],
];

/**
 * The judges spread their own facts after these, so a field named in both places takes the judge's
 * value.
 */
const shellFacts = ({ numbers, texts, flags }: Report, id: string, bg: string) => ({
  id,
  bg,
  bgBranch: `selfcheck-${bg}`,
  ...numbers(SHELL_NUMBERS),
  ...texts(SHELL_TEXTS),
  ...flags('playing'),
});

/**
 * The shared rows are spread into the middle of the table, and their place there sets their rank:
 * only the first row that holds is recorded, so a missing vinyl hides a wrong ink.
 */
function colour(report: Report, id: string): void {
  const { n, on, text, upper, numbers, texts } = report;
  // A field that is not on is let through, so these two helpers blame only what was reported. With
  // 400 and 500 allowed, a yiWt of 600 holds and 500 does not.
  const isNot = (field: string, ...right: number[]) => on(field) && !right.includes(n(field));
  // The margin of 0.05 absorbs rounding in fractional line heights: against 1, a lineMult of 1.04
  // passes and 1.06 does not.
  const isOff = (field: string, right: number) => on(field) && Math.abs(n(field) - right) > 0.05;
  const rows: Row[] = [
    [on('paperInk'), 'paper-on'],
    [!text('paintedHex'), 'color-missing'],
    [text('lyric') !== 'classic', 'lyric-not-classic'],
    ...recordRows(report),
    [text('chromeKind') !== 'shell', 'chrome-not-shell'],
    [upper('lyricInk') !== '111111', 'ink-not-black'],
    ...placeRows(report),
    [!on('playing') && n('labelDx') > 8, 'label-off-center'],
    ...finishRows(report),
    [text('bodyFace') !== 'sans', 'body-not-sans'],
    [text('heitiName') === 'HarmonyOS Sans' || on('heitiEqSans'), 'heiti-latin'],
    [isNot('bodyWt', 700), 'body-not-700'],
    [isNot('yiWt', 400, 500), 'yi-not-700'],
    [isOff('yiLine', 1.5), 'yi-line-not-12'],
    [!on('pinyinOn') && isOff('lineMult', 1), 'body-line-not-normal'],
    [isNot('bodySp', 22), 'body-not-22'],
    [on('pinyinOn') && text('pyFace') !== 'arimo', 'py-not-arimo'],
    [on('pinyinOn') && isNot('pyWt', 700), 'py-not-700'],
    [true, 'color-ok'],
  ];
  first(SKIN, rows, {
    ...shellFacts(report, id, 'color'),
    ...numbers('heitiEqSans bodyWt yiWt yiLine lineMult pinyinOn pyWt vinylLight vinylGlow'),
    ...texts('paintedHex lyricInk heitiName'),
    key: `${id}:color:${text('paintedHex')}`,
  });
}

function image(report: Report, id: string): void {
  const { n, on, text, numbers } = report;
  // Cut to 80 characters because the address goes into both the facts and the key. The rows only
  // ask whether it is empty, which the cut cannot change.
  const [scenicUrl, scenicPrime] = [text('scenicUrl').slice(0, 80), text('scenicPrime').slice(0, 80)];
  const isShort = !on('lyricLong');
  // The scenic rows depend on their order. With both addresses empty the first holds, and with
  // only scenicPrime set the second does; the other way round scenic-empty could never be reached.
  // The glow may be 20 to 40 and the light offset 9 to 21 before their rows hold.
  const rows: Row[] = [
    [on('paperInk'), 'paper-on'],
    [text('lyric') !== 'zhuokai', 'lyric-not-zhuokai'],
    ...recordRows(report),
    [!on('zhuokai'), 'zhuokai-off'],
    [text('chromeKind') !== 'shell', 'chrome-not-shell'],
    [!scenicUrl && !scenicPrime, 'scenic-empty'],
    [!scenicUrl, 'scenic-pending'],
    ...placeRows(report),
    [on('pyMaxW') && n('pyMaxW') < 80 && n('pyPair') > 4, 'py-narrow'],
    [isShort && on('scrollTop') && n('scrollTop') + 8 < n('vinylBottom'), 'lyric-into-vinyl'],
    [isShort && n('scrollWeight', 1) < 1, 'scroll-not-flex'],
    [on('glowExtra') && Math.abs(n('glowExtra') - 30) > 10, 'glow-size'],
    [on('lightOffY') && Math.abs(n('lightOffY') - 15) > 6, 'light-angle'],
    [n('labelDx') > 8, 'label-off-center'],
    ...finishRows(report),
    [text('bodyFace') !== 'zhuokai', 'body-not-zhuokai'],
    [true, 'image-ok'],
  ];
  first(SKIN, rows, {
    ...shellFacts(report, id, 'image'),
    ...numbers('zhuokai pyMaxW scrollTop vinylBottom scrollWeight glowExtra lightOffY armDeg'),
    scenicUrl,
    scenicPrime,
    key: `${id}:image:${scenicUrl || scenicPrime}`,
  });
}

/** Kind of background → how long it needs, and its check. */
const CHECKS = new Map<string, [ms: number, judge: typeof stars]>([
  ['stars', [800, stars]],
  ['gl', [2600, fire]],
  ['wave', [800, paper]],
  ['color', [800, colour]],
  ['image', [1600, image]],
]);

export const backgroundChecks = (env: ScreenState) => ({
  settleBackground(id: string): void {
    const { bg } = nativeModeSpec(id);
    // The wave mode is found by its id, all others by their kind of background. A kind without an
    // entry leaves judge undefined, and then nothing is read or recorded.
    const [ms, judge] = CHECKS.get(id === 'wave' ? id : bg) ?? [];
    const read = bg === 'stars' || bg === 'gl' ? 'layout' : nativeChromeLayoutAndLyrics;
    // The mode is asked again after the wait and after the read, so leaving a gl mode within its
    // 2600 ms drops the check without a record.
    if (judge) check(env, { when: () => currentFullModeId() === id, ms, read }, report => judge(report, id));
  },
});
