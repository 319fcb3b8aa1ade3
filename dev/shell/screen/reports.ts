/** What the screen tells of itself. What it holds and shows is real; pure measurements are constants. */
import type { EngineState, Loose } from '../../../src/kernel/native-bridge';
import { flag } from '../../../src/kernel/probe';
import { cueAt, cuesOf, layoutOf, lookOf, type Model } from './model';

type Sound = Pick<EngineState, 'trackId' | 'playing' | 'currentTime'>;

/**
 * Spread first in `chromeReport`, so a key computed there would take the place of one of these.
 */
const MEASURED = {
  coverVis: 0,
  chromeOn: 1,
  divineChars: 9,
  lyricStroke: 2,
  lyricBodyH: 200,
  scrollVis: 0,
  pyVis: 8,
  progressInline: 1,
  jiaohuBelow: 1,
  shortInRow: 1,
  jiaohuModeVis: 1,
  transportQueueVis: 1,
  searchVis: 1,
  overlayFill: 1,
  statusHidden: 1,
  landFabParent: 'overlay',
  favTint: 'none',
  iconInk: 'FF111111',
  lyricStrokeHex: 'FFFFFF',
  xuanFace: 1,
  pyFace: 'arimo',
  zhuokai: 1,
  playVisH: 60,
  starN: 1,
};
/**
 * Taken whole when fog is on, with `fogHex` added by `chromeReport`; otherwise `NO_FOG` stands in
 * its place and the other fog keys are absent.
 */
const FOG = {
  glOn: 1,
  fogShown: 1,
  fogRun: 1,
  glStacked: 1,
  glReady: 1,
  glShader: 1,
  glParent: 'overlay',
  glW: 60,
  glH: 60,
  fogVisW: 60,
  fogVisH: 60,
  fogAlpha: 255,
  fogPreset: 6,
  fogLumSampled: 0,
  fogLumMax: 120,
  fogCloudN: 1,
  fogSpread: 20,
};
const NO_FOG = { glOn: 0, fogShown: 0, fogRun: 0, glParent: 'none' };
const LAND = { fogLand: 1, landFabRot: 90, playH: 60, playCorners: '10,100;70,100;70,160;10,160' };
const FIRE = {
  fireDrawn: 1,
  fireRise: 1,
  fireCoreY: 1,
  tongueFloor: 1,
  fireJag: 1,
  sparkBorn: 1,
  fireRightGrow: 115,
};
/**
 * Looked up by the `bg` of the look. A kind that isn't listed, such as `color` or `gl`, is
 * reported as `table`.
 */
const SEEK_KINDS: Record<string, string> = { none: 'cream', fog: 'cover' };

/** Where a cover gave no colour. */
export const PAPER = '#eef0e4';
export const FOG_TEAL = '#2f6f68';

/**
 * Missing, zero and negative counts give an empty text, which also hides the badge: 7 gives `7`,
 * 99 gives `99`, 120 gives `99+`.
 */
export const badgeText = (count = 0) => (count > 99 ? '99+' : count > 0 ? String(count) : '');

/**
 * Serves as a report of its own and as a part of `chromeReport`, so both agree on what is showing.
 */
export function engineReport(model: Model, { currentTime }: Sound): Partial<EngineState> {
  const cues = cuesOf(model);
  // Words count as painted only while the screen shows and its look draws lyrics. Otherwise
  // `paintCue0` is left out altogether. With no cues, `cueAt` gives -1, and the lookup falls back
  // to an empty text.
  const paints = model.showing && lookOf(model).lyric !== 'none';
  return {
    showing: flag(model.showing),
    lyricsCount: cues.length,
    cue0: cues[0]?.text ?? '',
    visibleLyrics: flag(paints && cues.length),
    ...(paints && { paintCue0: cues[cueAt(model, currentTime)]?.text ?? '' }),
  };
}

/**
 * Keeps apart what the work has and what is switched on: `canPinyin` comes from the track,
 * `pinyinShown` from the model. Before the first track both `can` values are false.
 */
export function lyricsReport(model: Model, { currentTime }: Sound): Loose {
  const cues = cuesOf(model);
  const { hasPinyin = false, hasTrans = false } = model.track ?? {};
  return {
    showing: flag(model.showing),
    count: cues.length,
    drawn: cues.length,
    firstText: cues[0]?.text ?? '',
    firstBodyText: cues.find(cue => !cue.meta)?.text ?? '',
    activeText: cues[cueAt(model, currentTime)]?.text ?? '',
    canPinyin: hasPinyin,
    canTrans: hasTrans,
    pyVisible: hasPinyin,
    yiVisible: hasTrans,
    pinyinShown: model.pinyin,
    transShown: model.translation,
    lineMult: 1,
    pyH: 14,
    pyCount: cues.filter(cue => cue.py).length,
    yiCount: cues.filter(cue => cue.yi).length,
  };
}

/**
 * Later spreads add to or replace earlier keys, so the parts that depend on fog, layout or look
 * come last.
 */
export function chromeReport(model: Model, sound: Sound): Loose {
  const { chrome, bg, lyric, vinyl, extras } = lookOf(model);
  // A null `fogHex` reports no fog. An empty one is fog without its own colour and takes
  // `FOG_TEAL`; the leading `#` is cut off, which gives `2f6f68`.
  const { actions, locked, fogHex } = model;
  // The layout as drawn, which can differ from `model.layout`: a cream look reports `short` even
  // when the model says `long`.
  const layout = layoutOf(model);
  // Counts `land` as well as `long`. Tall layouts report the action row and the vinyl as hidden,
  // and only they can report the lock as shown.
  const isTall = layout !== 'short';
  const follow = { followRead: 1, followHintKind: layout, followExitKind: layout, followHintAfter: 1 };
  return {
    ...MEASURED,
    ...engineReport(model, sound),
    overlayVis: model.showing ? 0 : 8,
    webAbove: flag(model.suspended || model.revealed),
    modeId: model.modeId,
    trackId: sound.trackId,
    playing: sound.playing,
    activeCue: cueAt(model, sound.currentTime),
    chromeKind: chrome,
    bgKind: bg,
    lyric,
    vinyl: flag(vinyl),
    paperInk: flag(extras.paperInk),
    bgAsset: extras.bgAsset,
    seekTrack: extras.seekTrack,
    timeColor: extras.seekText,
    seekKind: SEEK_KINDS[bg] ?? 'table',
    seekFill: extras.seekFill && extras.seekFill !== 'cover' ? extras.seekFill : 'FFFFFF',
    chromeLayout: layout,
    lyricLong: flag(isTall),
    actionsVis: isTall ? 8 : 0,
    vinylVis: flag(vinyl && !isTall),
    locked: flag(locked),
    lockOpen: flag(!locked),
    lockShown: flag(isTall && model.lockShown),
    lyricParent: chrome === 'cream' ? 'column' : 'host',
    lyricInk: bg === 'color' || extras.paperInk ? '111111' : 'FFFFFF',
    bodyFace: lyric === 'zhuokai' ? 'zhuokai' : 'sans',
    paintedHex: model.coverHex || PAPER,
    scenicUrl: model.scenicUrl,
    commentCount: actions.commentCount,
    commentBadgeVis: flag(badgeText(actions.commentCount)),
    commentBadgeText: badgeText(actions.commentCount),
    cloudSleepVis: flag(!actions.followRead),
    ...(fogHex === null ? NO_FOG : { ...FOG, fogHex: (fogHex || FOG_TEAL).slice(1) }),
    ...(actions.followRead && follow),
    ...(layout === 'land' && LAND),
    ...(bg === 'gl' && FIRE),
    ...(chrome === 'random' && { rHostV: 1, colV: 0, searchV: 0 }),
  };
}
