/** The fog modes: the fog itself, the lyrics in it and the keys over it. */
import { flag, probe } from '../../kernel/probe';
import type { WorkTrack } from '../../kernel/work';
import { currentCore } from '../../player-shell/core/current-core';
import { nativeUsesFog, offers, type Report } from '../screen/screen-reads';
import type { ScreenState } from '../screen/screen-state';
import { allAbove, check, each, first, isOther, isTall, type Row } from './check-frame';

/**
 * Turns the report of a fog mode into probes on the picture, the lyrics and the keys. Both checks
 * run through inFog, which records a failure when there is no report or the screen isn't showing.
 * The scene check reads 'fog', judges picture and lyrics, and hands a track whose text hasn't
 * reached the screen to the emptyPush it was given; the chrome check reads 'layout'. The picture's
 * faults stand in an ordered table where the first that holds names the reason, so the order of
 * the rows is part of the result.
 */
const CHROME = 'native-cloud.chrome';
/** Matters of taste: they end the table without a record. */
const SILENT = [
  'too-dim',
  'fog-full-screen',
  'fog-hollow',
  'fog-egg',
  'fog-mottle',
  'fog-hard-top',
  'fog-static',
];
/**
 * The last two rows of the picture table, so one of them becomes the reason only when no row
 * before it holds.
 */
const FRAME_FAULTS = ['draw-over-budget', 'gap-wide'];

/**
 * Whether the layer is there at all comes first, as later faults mean little without it. The last
 * row sets colH against glH: at glH 800, a colH above 680 is 'covered'.
 */
const layerRows = ({ n, on, text, upper }: Report): Row[] => [
  [!on('glOn'), 'inactive'],
  [!on('glStacked') || ['web', 'none'].includes(text('glParent')), 'not-inside'],
  [on('rotated') && Math.round(n('fogRot')) !== 0, 'fog-turned'],
  [!allAbove(8, n('glW'), n('glH')), 'tiny'],
  [n('fogPreset') !== 6, 'not-combo'],
  [['', 'BBC7A4', '747B66'].includes(upper('fogHex')), 'stock-green'],
  [upper('fogHex') === '88C710', 'stale-vivid'],
  [!on('glReady'), 'no-surface'],
  [!on('glShader'), 'no-shader'],
  [isOther(text('lyricParent'), 'overlay', 'host'), 'lyrics-in-column'],
  [n('glH') > 80 && n('colH') > 0.85 * n('glH'), 'covered'],
];

/**
 * Many brightness limits are set against fogPageLum rather than fixed. With page 40, mid 80 and
 * top 65, 'fog-hard-top' holds for a surge: 65 is over 64, and 25 is over 0.55 * 40 = 22.
 */
function pictureRows({ n, on, text }: Report): Row[] {
  const [page, max, mid, top] = [n('fogPageLum'), n('fogLumMax'), n('fogLumMid'), n('fogLumTop')];
  const surges = text('fogShader') === 'surge';
  const billows = surges && on('fogCloudN');
  return [
    [!on('fogRun'), 'not-running'],
    [!on('fogShown'), 'no-display'],
    [n('fogAlpha') <= 8, 'faded'],
    [!allAbove(8, n('fogVisW'), n('fogVisH')), 'offscreen'],
    [n('glH') > 80 && n('fogVisH') < 0.5 * n('glH'), 'occluded'],
    [text('fogCover') || on('pageBgOn') || on('scrimOn'), 'sibling-cover'],
    [on('webAbove'), 'web-still-on'],
    [n('fogLumSampled', 1) !== 0 && !on('fogLumMax') && !on('fogLumMin'), 'lum-pending'],
    [max <= 25, 'too-dark'],
    [n('fogMistLum') > 180 && max < page + 30, 'mist-not-drawn'],
    [surges && max <= 120, 'too-dim'],
    [surges && max > 180, 'too-bright'],
    [surges && n('fogLumLow') > page + 35, 'fog-full-screen'],
    [billows && mid > 0 && mid < page + 6, 'fog-hollow'],
    [billows && mid > page + 20 && max - mid < 10, 'fog-egg'],
    [billows && mid < page + 22 && n('fogSpread') > 25, 'fog-mottle'],
    [surges && mid > page + 20 && top > page + 24 && top - page > 0.55 * (mid - page), 'fog-hard-top'],
    [surges && mid > page + 25 && n('fogLumSpan') < 12, 'fog-static'],
    [!on('fogCloudN'), 'fog2d-empty'],
    [n('fogSpread') <= 5, 'flat'],
    [surges && n('fogSpread') <= 12, 'low-contrast'],
    [n('fogMs') > 16, 'draw-over-budget'],
    [n('fogGap') > 40, 'gap-wide'],
  ];
}

function judgeScene(report: Report): void {
  const { n, has, text, numbers, texts, flags } = report;
  // A report without fogShown can't speak for the picture, so those rows are left out. If no fault
  // holds, the reason is then 'drawn' instead of 'visible'.
  const rows = [...layerRows(report), ...(has('fogShown') ? pictureRows(report) : [])];
  const reason = rows.find(([holds]) => holds)?.[1] ?? (has('fogShown') ? 'visible' : 'drawn');
  // Since the first match wins, a silent reason also keeps the rows after it from being told.
  if (SILENT.includes(reason)) return;
  const facts = {
    reason,
    parent: text('glParent'),
    ...texts('fogHex fogCover fogShader lyricParent'),
    ...numbers(
      'fogShown fogVisW fogVisH fogLumMid fogPageLum fogLumMax fogLumLow colH landHostH lyricMid fogCloudN',
    ),
    ...numbers('fogSpread fogMs', -1),
    ...flags('glOn pageBgOn scrimOn'),
  };
  if (!FRAME_FAULTS.includes(reason))
    return probe('native-gl.bg', { ...facts, key: `${reason}:d${n('fogDetail')}` });
  // stacked, ready and shader can be written as a plain 1: a frame fault is reached only after the
  // rows for glStacked, glReady and glShader have passed.
  probe('native-fog.frame', {
    ...facts,
    key: reason,
    kind: 'cloud',
    fogNoise: 155,
    visible: n('visibleLyrics'),
    ...texts('overlayBg'),
    stacked: 1,
    ready: 1,
    shader: 1,
    clouds: n('glClouds'),
    w: n('glW'),
    h: n('glH'),
    ...numbers(`slotW slotH scrollH fogRun fogLumMin fogLumTop fogLumSpan fogBaseLum fogMistLum fogIndex fogAlpha
      fogWebGone fogScale fogDetail fogPreset fogBufW fogBufH fogSpec fogSteps fogLayers fogGap fogGray fogLift`),
  });
}

function judgeLyrics({ n, on, has, text, upper, numbers, texts }: Report, hasText: boolean): void {
  const sounds = hasText && on('playing') && on('lyricsCount');
  // A line is expected only with text in the work, playback running, lyrics on the screen and a
  // cue index of 0 or more. A missing activeCue reads as -1 and so expects nothing.
  const hasLine = sounds && n('activeCue', -1) >= 0;
  const place = { ...numbers('lyricMid scrollH landHostH colH'), ...texts('lyricParent') };
  // With scrollH 600 the middle is 300, so a lyricMid of 390 is off-centre and one of 380 is not.
  const isOffCentre = n('scrollH') > 80 && on('lyricMid') && Math.abs(n('lyricMid') - n('scrollH') / 2) > 80;
  each('native-lyrics.open', [
    [on('lyricsCount') && n('visibleLyrics') > 1, 'multi-line', 'immersive-only'],
    [isOffCentre, 'off-center', 'center', place],
    [hasLine && !on('divineChars'), 'no-divine-char', 'wrap'],
    [text('lyric') === 'zhuokai' && !on('zhuokai'), 'no-zhuokai', 'font', texts('modeId lyric')],
  ]);
  const stroke = { chars: n('divineChars'), stroke: n('lyricStroke') };
  each('native-lyrics.stroke', [
    [hasLine && on('divineChars') && !on('lyricStroke'), 'no-stroke', 'stroke', stroke],
  ]);
  const isDark = sounds && isOther(upper('lyricInk'), 'FFFFFF') && !on('paperInk');
  each('native-lyrics.ink', [[isDark, 'not-white', 'ink', { ink: text('lyricInk') }]]);
  // No record for a report without the miss count, nor for one with neither hit nor miss.
  if (!has('zhuoMiss') || !(on('zhuoHit') || on('zhuoMiss'))) return;
  const signs = (field: string) => text(field).slice(0, 8) || '-';
  probe('lyric-font.glyph', {
    reason: on('zhuoMiss') ? 'miss' : 'all-hit',
    key: 'native',
    hit: n('zhuoHit'),
    miss: n('zhuoMiss'),
    ch: signs('zhuoMissCh'),
    hitCh: signs('zhuoHitCh'),
    cmapOk: n('cmapOk', -1),
  });
}

function judgeChrome({ n, on, has, text, numbers, texts, flags }: Report): void {
  const layout = text('chromeLayout');
  const parent = text('landFabParent');
  const [short, long, tall] = [layout === 'short', layout === 'long', isTall(layout)];
  // What is left below the play key. With screenH 800, playGY 560 and playH 60 it is 180; at
  // overlayPadB 24 the long layout allows 104, so the keys count as raised.
  const gap = n('screenH') - n('playGY') - n('playH');
  const isStretched = allAbove(8, n('orientH'), n('orientW')) && Math.abs(n('orientH') - n('orientW')) > 8;
  const isRaised = long && allAbove(8, n('screenH'), n('playH')) && gap > n('overlayPadB') + 80;
  const hasLock = tall && on('lockShown');
  // chromeOn falls back to 1 and pyVis to 8, so a report that lacks them raises neither
  // 'chrome-off' nor 'py-on-long'.
  const rows: Row[] = [
    [n('chromeOn', 1) !== 1, 'chrome-off', 'chrome'],
    [has('bgKind') && text('bgKind') !== 'fog', 'bg-not-fog', 'bg', texts('bgKind')],
    [short && !on('jiaohuBelow'), 'jiaohu-top', 'jiaohu'],
    [short && !on('shortInRow'), 'short-orphaned', 'short-row'],
    [on('downloadVis'), 'download-shown', 'download'],
    [on('jiaohuOrphan'), 'jiaohu-orphan'],
    [short && n('progressInline') === 0, 'progress-stack', 'progress', numbers('progressVertical')],
    [isStretched, 'orient-stretch', 'orient', { ...numbers('orientH orientW'), parent }],
    [long && isOther(parent, 'overlay'), 'orient-in-host', 'orient-parent', { parent }],
    [long && !parent, 'fabs-orphaned', 'orient-parent', { parent }],
    [isRaised, 'long-fab-raised', 'long-fab', { ...numbers('playGY playH screenH overlayPadB'), gap }],
    [
      layout === 'land' && parent !== 'overlay',
      'fab-rotated',
      'land-fab',
      { parent, ...numbers('overlayRot') },
    ],
    [tall && n('pyVis', 8) === 0, 'py-on-long', 'py-long', { pyVis: 0 }],
    [long && on('closeShown'), 'close-on-long', 'close-long'],
    [long && on('modeTop'), 'mode-on-long', 'mode-long'],
    [tall && !on('lockShown') && !on('locked'), 'lock-missing', 'lock'],
    [hasLock && on('locked') && on('lockOpen'), 'lock-open-when-locked', 'lock-icon'],
  ];
  // A fault in the table ends the judging, so the closed lock and the icons below are looked at
  // only when the table has passed.
  if (first(CHROME, rows, { layout })) return;
  each(CHROME, [[hasLock && !on('locked') && !on('lockOpen'), 'lock-closed-when-open', 'lock-icon']], {
    layout,
  });
  const isWrongStroke = isOther(text('modeStroke'), on('chromeOn') ? 'white' : 'black');
  each('native-icon.src', [
    [isOther(text('searchIcon'), 'se3'), 'search-not-se3', 'search', texts('searchIcon')],
    [
      isOther(text('orientGlyph'), 'fa-mobile-screen-button'),
      'orient-not-fa',
      'orient',
      texts('orientGlyph'),
    ],
    [isOther(text('lockGlyph'), 'fa-lock', 'fa-lock-open'), 'lock-not-fa', 'lock', texts('lockGlyph')],
    [isOther(text('modeGlyph'), 'fa-palette'), 'mode-not-palette', 'mode', texts('modeGlyph')],
    [isWrongStroke, 'mode-stroke', '', { ...texts('modeStroke'), ...flags('chromeOn') }],
  ]);
}

export function fogSceneChecks(env: ScreenState, emptyPush: (report: Report, track: WorkTrack) => void) {
  const fail = (reason: string, more = {}) => probe(CHROME, { reason, key: 'cloud', ...more });

  // One gate for both checks. A missing report and a screen that isn't showing end alike:
  // 'overlay-missing' if getChromeState is offered, else 'no-plugin'. A call that fails is kept
  // apart as 'call-failed'.
  function inFog(read: 'fog' | 'layout', judge: (report: Report) => void): void {
    const onNoReport = () => fail(offers('getChromeState') ? 'overlay-missing' : 'no-plugin');
    const how = { when: () => nativeUsesFog(), read, onNoReport, onFailure: () => fail('call-failed') };
    check(env, how, report => (report.on('showing') ? judge(report) : onNoReport()));
  }

  return {
    settleNativeCloudSceneAccept: (): void =>
      inFog('fog', report => {
        const track = currentCore()?.getState().track;
        const hasText = flag(track?.srt || track?.yuanwen) === 1;
        // Under a sheet the page rightly lies on top.
        if (!env.nativeSuspendKeys.size) judgeScene(report);
        judgeLyrics(report, hasText);
        // hasText can only be true with a track, which is what makes track! hold. This runs under
        // a sheet too, as only judgeScene is skipped there.
        if (hasText && !report.on('lyricsCount')) emptyPush(report, track!);
      }),
    settleNativeCloudChromeAccept: (): void =>
      inFog('layout', report => {
        // The gate in inFog asks without an id; this asks about the mode the screen itself names.
        // If that one has no fog, the rules for these keys don't fit it, so only the mismatch is
        // told.
        if (nativeUsesFog(report.text('modeId'))) judgeChrome(report);
        else fail('mode-mismatch', report.texts('modeId'));
      }),
  };
}
