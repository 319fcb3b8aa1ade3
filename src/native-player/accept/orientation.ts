/** The screen turned on its side: where its keys, lyrics and fog have ended up. */

import { isScreenOpen } from '../../kernel/player-phase';
import { probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { bodyHas, find, nativeChromeState, nativeUsesFog, type Report } from '../screen/screen-reads';
import type { ScreenState } from '../screen/screen-state';
import { allAbove, check, each, first, isOther, type Row } from './check-frame';
import { cornerBounds, ltrbOverlap, parseLtrb } from './geometry';

/** Both are measured, and the first is clearly the larger. */
const exceeds = (large: number, small: number) => allAbove(8, large, small) && large > small + 8;

/**
 * True when either fog height falls more than 8 below the overlay's. With overlayBoxH at 400, a
 * fog of 392 passes and one of 391 is short.
 */
const isFogShort = ({ n }: Report) => ['fogBoxH', 'fogVisH'].some(fog => exceeds(n('overlayBoxH'), n(fog)));

/**
 * Judges the frame around the keys: cutout, lyric body, band, boxes, page layer, status bar and
 * fog. It uses nothing from judgeKeys, so either can change alone, but both read the fog through
 * isFogShort and must agree on what counts as short.
 */
function judgeFrame(report: Report): void {
  const { n, on, has, text, numbers, texts } = report;
  const parent = text('landFabParent');
  each('native-orient.safe', [
    [
      has('orientGY') && on('cutT') && n('orientGY') < n('cutT') + 8,
      'under-cutout',
      'cutout',
      numbers('orientGY orientGX cutT'),
    ],
    [parent !== 'overlay', 'fab-rotated', 'fab', { parent, ...numbers('overlayRot') }],
  ]);
  const bodyH = n('lyricBodyH');
  // Without lyrics there is no body to expect, so a low height matters just when lyricsCount is
  // on. A body of 16 still counts as none, and 17 passes.
  each('native-lyrics.open', [[on('lyricsCount') && bodyH <= 16, 'land-no-body', 'land-body', { bodyH }]]);
  each('native-orient.band', [
    [n('overlayPadB') > 8, 'bottom-pad', 'band', { pad: n('overlayPadB') }],
    [exceeds(n('overlayBoxW'), n('screenH')), 'window-tall', 'band-size', numbers('overlayBoxW screenH')],
  ]);
  each('native-orient.box', [
    [
      exceeds(n('visBoxH'), n('overlayBoxH')),
      'overlay-not-vis',
      'overlay-vis',
      numbers('overlayBoxH visBoxH parentH'),
    ],
    [
      exceeds(n('visBoxH'), n('screenH')),
      'vis-taller-than-screen',
      'vis',
      numbers('visBoxH parentH screenH'),
    ],
    [isFogShort(report), 'fog-short-of-overlay', 'fog', numbers('fogVisH fogBoxH visBoxH overlayBoxH')],
  ]);
  each('native-orient.web', [
    [on('webAbove'), 'web-over-fog', 'web', { webAbove: 1, ...texts('overlayBg') }],
  ]);
  each('native-orient.status', [[!on('statusHidden'), 'bar-visible', 'status', { hidden: 0 }]]);
  // These facts go along with whichever fog reason is logged, so a record of still-portrait also
  // tells whether the drawing surface was on and how large it was.
  const fog = { land: n('fogLand'), ...numbers('glOn'), w: n('glW'), h: n('glH'), parent: text('glParent') };
  first(
    'native-orient.fog',
    [
      [!on('fogLand'), 'still-portrait', 'fog'],
      [!on('glOn'), 'gl-off', 'fog'],
    ],
    fog,
  );
}

/**
 * Judges the play key twice over: one record with the first reason that holds, then one narrow
 * check for each suspected cause. The values both need are worked out once at the top, so the two
 * can't disagree.
 */
function judgeKeys(report: Report): void {
  const { n, on, has, text, numbers, texts } = report;
  const parent = text('landFabParent');
  const cover = text('playCover');
  // Corners that can't be read leave these without bounds. The lines below therefore test `play`
  // before using it, and the no-corners row reports that case.
  const play = cornerBounds(text('playCorners'));
  const rotate = cornerBounds(text('orientCorners'));
  // The longer side stands for the key's size, so the comparison below doesn't depend on which way
  // the key is turned.
  const size = Math.max(n('playH'), n('playW'));
  const [playCornerW, playCornerH] = play ? [play.r - play.l, play.b - play.t] : [0, 0];
  // The narrower span of the corners must reach 70% of the size. For a key of 60 with corners
  // spanning 60 by 40, 40 is below 42 and the key counts as clipped. A size of 8 or less is not
  // judged.
  const isClipped = play && size > 8 && Math.min(playCornerW, playCornerH) < 0.7 * size;
  // The furthest that the key reaches past any of the four screen edges, negative when it lies
  // wholly inside. A right side at 806 on a screen 800 wide gives 6, which is over the 4 that the
  // off-screen row tolerates.
  const overhang = play ? Math.max(-play.l, -play.t, play.r - n('screenW'), play.b - n('screenH')) : 0;
  // On a screen 400 high, a key at 350 with a height of 60 ends at 410, past the allowed 404. A
  // key at 340 ends at 400 and passes.
  const isAtEdge = on('screenH') && has('playGY') && n('playGY') + n('playH') > n('screenH') + 4;
  // The order is the ranking: an earlier reason hides the later ones. The closing row holds
  // without a condition, so it has to stay last, and a key with nothing wrong is still logged as
  // ok.
  const rows: Row[] = [
    [parent !== 'overlay', 'fab-rotated'],
    [n('playGX') > 400, 'still-right'],
    [n('landFabRot') !== 90, 'fab-upright'],
    [rotate && rotate.l < 8, 'flush-left'],
    [allAbove(8, n('screenW'), n('screenH')) && overhang > 4, 'off-screen'],
    [isClipped, 'clip'],
    [isFogShort(report), 'fog-short-of-overlay'],
    [isOther(text('orientHits'), 'empty'), 'body-hit'],
    [text('fabPunch'), 'cutout-punch'],
    [isOther(cover, 'gone', 'empty', 'lyrics-under'), `under-${cover}`],
    [on('visBoxH') && n('landHostW') > n('visBoxH') + 8, 'host-overflow'],
    [isAtEdge, 'under-nav'],
    [!play, 'no-corners'],
    [true, 'ok'],
  ];
  const facts = { ...numbers('landFabRot playGX playGY'), ...texts('landFabParent overlayTop orientHits') };
  first('native-orient.fab', rows, { ...facts, key: 'fab-hit' });

  const [box, seenBox] = [parseLtrb(text('orientBox')), parseLtrb(text('orientVisBox'))];
  const clip = { ...numbers('playVisH playH'), playCornerW, playCornerH, ...texts('playCorners') };
  // A missing columnZ reads as -1 and is left out, while 0 is a real position. A column at 0 under
  // a hostIndex of 1 counts as under the host.
  const isUnderHost = n('columnZ', -1) >= 0 && n('columnZ') < n('hostIndex');
  // The ranked record above names one reason, so a clipped key on a wrong parent shows there as
  // fab-rotated. These rows are judged apart from each other, which keeps the clip visible too.
  const guesses: Record<string, Row> = {
    cover: [isOther(cover, 'gone', 'empty'), cover, 'guess-cover'],
    clip: [isClipped, 'clip', 'guess-clip', clip],
    box: [
      box && seenBox && !ltrbOverlap(box, seenBox),
      'box-mismatch',
      'box-mis',
      texts('orientBox orientVisBox'),
    ],
    nav: [isAtEdge, 'under-nav', 'guess-nav', numbers('playGY playH screenH')],
    host: [parent !== 'overlay', 'fab-parent', 'guess-host', { parent, ...numbers('overlayRot') }],
    colz: [isUnderHost, 'column-under-host', 'guess-colz', numbers('hostIndex columnZ')],
  };
  // The property name becomes part of the record's name, so renaming `colz` would rename
  // native-orient.colz in the log.
  for (const [name, row] of Object.entries(guesses)) each(`native-orient.${name}`, [row]);
}

export const orientationChecks = (env: ScreenState) => ({
  /** Under the open screen the page's own host is parked and has no size to judge. */
  settleNativeOrientBgAccept(): void {
    if (isScreenOpen() || !env.nativeFakeLandscape || !bodyHas('lmr-native-immersive-bg')) return;
    // A host that isn't found reads as 0 by 0. Since equal sides count as portrait, it is logged
    // as host-portrait as well.
    const { clientWidth: w = 0, clientHeight: h = 0 } = find('#full-immersive-host') ?? {};
    each('native-orient.bg', [[w <= h, 'host-portrait', 'bg', { w, h }]]);
  },
  settleNativeOrientFogAccept(): void {
    // Serves both a failed read and a reply that carries stateErr. It uses the record name and key
    // of the play key's verdict, so a failure turns up where that verdict would have been.
    const onFailure = (error: unknown) =>
      probe('native-orient.fab', { reason: 'state-throw', key: 'fab-hit', err: messageOf(error) });
    const when = () => env.nativeFakeLandscape && nativeUsesFog();
    check(env, { when, frames: 2, read: () => nativeChromeState('layout', true), onFailure }, report => {
      // Neither judge runs on such a reply, so its measures don't lead to further records.
      if (report.text('stateErr')) return onFailure(report.text('stateErr'));
      judgeFrame(report);
      judgeKeys(report);
    });
  },
});
