/** The seek bar's colours, the comments' badge, the effect keys and the queue. */
import type { ScreenQueue } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import {
  ask,
  currentFullModeId,
  nativeModeSpec,
  type Report,
  readReport,
  usesNativeImmersiveChrome,
} from '../screen/screen-reads';
import type { ScreenState } from '../screen/screen-state';
import { check, each, first, isOther, type Row } from './check-frame';
import { judgeFollowChrome } from './follow-and-sleep';

const SEEK = 'native-seek.color';
const LAYOUTS = ['short', 'long', 'land'];

/**
 * Makes colours comparable whatever their case or leading hash: '#8a8074' becomes '8A8074'.
 */
const hex = (colour: string) => colour.replace('#', '').toUpperCase();

/**
 * Picks one of three rules by mode: a fixed cream for minimal, the cover's colour for modes with
 * fog behind them, and the mode's own table for the rest. All three log under the same record
 * name, and the key tells them apart.
 */
function judgeSeekBar(report: Report): void {
  const { text } = report;
  const mode = currentFullModeId();
  const bar = { fill: hex(text('seekFill')), kind: text('seekKind'), mode };
  const { fill, kind } = bar;
  if (mode === 'minimal') {
    first(
      SEEK,
      [
        [kind !== 'cream', 'cream-not-fixed'],
        [isOther(fill, '8A8074'), 'cream-hex'],
      ],
      { ...bar, key: 'cream' },
    );
  } else if (nativeModeSpec().bg === 'fog') {
    const [coverHexUrl, coverUrlKey, cover] = [
      text('coverHexUrl'),
      text('coverUrlKey'),
      hex(text('coverHex')),
    ];
    // Shortened for the log alone. The stale-cover row compares the full strings, so two addresses
    // that differ after 80 characters still count as different.
    const covers = { coverHexUrl: coverHexUrl.slice(0, 80), coverUrlKey: coverUrlKey.slice(0, 80) };
    // White is accepted as a fill in both colour rows, whatever the cover is. A fill in another
    // colour must match the cover's raw colour, if that is known, and must not belong to a
    // different cover than the current one.
    const rows: Row[] = [
      [kind !== 'cover', 'cloud-not-cover', 'kind'],
      [fill !== 'FFFFFF' && coverUrlKey && isOther(coverHexUrl, coverUrlKey), 'stale-cover', 'stale', covers],
      [
        cover && isOther(fill, 'FFFFFF', cover),
        'themed-not-raw',
        'themed',
        { cover, fog: report.upper('fogHex') },
      ],
    ];
    first(SEEK, rows, bar);
  } else judgeOwnColours(report, bar);
}

function judgeOwnColours({ n, on, has, text, upper, numbers, texts }: Report, bar: { fill: string }): void {
  const { seekFill, seekTrack, seekText } = nativeModeSpec().extras;
  // A mode without an entry falls back to white, with the track partly see-through. These pass
  // through hex like the reported colours, or case alone would make them differ.
  const [wantFill, wantTrack, wantText] = [
    hex(seekFill || 'FFFFFF'),
    hex(seekTrack || '73FFFFFF'),
    hex(seekText || 'FFFFFFFF'),
  ];
  const [track, timeColor] = [upper('seekTrack'), upper('timeColor')];
  // A table value of COVER names no fixed colour, so any fill passes. The track is compared by its
  // ending, so a wanted 'FFFFFF' matches a reported 'FFFFFFFF'. An empty track is not judged.
  const isOffTable = (wantFill !== 'COVER' && bar.fill !== wantFill) || (track && !track.endsWith(wantTrack));
  each(SEEK, [[isOffTable, 'skin-not-table', 'table', { ...bar, track, wantFill, wantTrack }]]);
  const short = text('chromeLayout') === 'short';
  const row = {
    ...numbers('progressInline progressGap'),
    top: n('progressGap'),
    barV: n('progressVertical', -1),
  };
  each('native-seek.row', [
    [short && n('progressInline') === 0 && has('progressGap'), 'progress-stack', 'row', row],
    [timeColor && !timeColor.endsWith(wantText), 'time-ink', 'time', { timeColor, wantText }],
  ]);
  // The hint and the exit key belong to follow-read, so their kinds mean nothing while it is off.
  if (!on('followRead')) return;
  const facts = texts('chromeLayout followHintKind followExitKind');
  const hints: Row[] = [
    [short && !on('followHintAfter'), 'hint-not-under-bar', 'under-bar', { followHintAfter: 0 }],
    [!LAYOUTS.includes(text('followHintKind')), 'hint-kind-missing', 'kind'],
  ];
  each('player.follow-read.hint', hints, facts);
  each(
    'follow-read.off',
    [[!LAYOUTS.includes(text('followExitKind')), 'exit-btn-missing', 'exit-kind']],
    facts,
  );
}

/**
 * Compares the comments' badge with the count, then looks at the favourite key's tint.
 * `isFavourite` comes from the page's side and the rest from the screen's report.
 */
function judgeBadge({ n, on, text }: Report, isFavourite: unknown): void {
  const count = Math.trunc(n('commentCount'));
  const [badgeText, favTint] = [text('commentBadgeText'), text('favTint')];
  // A count of 99 is expected as '99' and one of 100 as '99+'.
  const expect = count > 99 ? '99+' : String(count);
  // A missing badge ranks before its clipping, place and text, which would say little about a
  // badge that isn't there.
  const rows: Row[] = [
    [count > 0 && !on('commentBadgeVis'), 'badge-missing'],
    [count <= 0 && on('commentBadgeVis'), 'badge-stale'],
    [count > 0 && on('commentClip'), 'badge-clip'],
    [count > 0 && Math.abs(n('commentIconDy')) > 4, 'icon-drop'],
    [count > 0 && badgeText !== expect, 'badge-text', '', { expect }],
  ];
  const fault = first('native-chrome.comment', rows, {
    key: 'badge',
    count,
    badgeText,
    favTint,
    badgeVis: n('commentBadgeVis'),
    commentClip: n('commentClip'),
    wrapH: n('commentWrapH'),
    badgeTop: n('commentBadgeTop'),
    iconDy: n('commentIconDy'),
  });
  // A badge fault other than badge-text holds the tint's record back.
  const isTinted = text('chromeKind') === 'shell' && isFavourite && favTint !== 'none';
  each('native-chrome.fav', [
    [isTinted && !isOther(fault, 'badge-text'), 'fav-tinted', 'fav-tint', { favTint }],
  ]);
}

/**
 * Judges nothing: it logs where the effect keys are, with the layout as reason. An empty layout
 * would leave the key empty too, hence 'pin'. playH falls back to playVisH when the transport key
 * reports 0, while playFab keeps playVisH as it is.
 */
function noteFxKeys({ n, text }: Report): void {
  probe('native-fx.pin', {
    reason: text('chromeLayout'),
    key: text('chromeLayout') || 'pin',
    fxGX: n('fxGX'),
    rot: n('audioRot'),
    gx: n('audioGX'),
    gy: n('audioGY'),
    w: n('audioW'),
    h: n('audioH'),
    jiaohuDy: n('audioJiaohuDy'),
    loopDx: n('audioLoopDx'),
    sleepDy: n('audioSleepDy'),
    playH: n('transportPlayH') || n('playVisH'),
    playFab: n('playVisH'),
  });
}

export const keyChecks = (env: ScreenState) => ({
  settleNativeSeekColorAccept: (): void =>
    check(env, { read: 'fog' }, report => report.on('showing') && judgeSeekBar(report)),
  // The favourite state is read when the report arrives, not when the check is asked for, so a
  // change in between is taken into account.
  settleNativeCommentBadgeAccept: (): void =>
    check(env, { frames: 2 }, report => judgeBadge(report, env.nativeActionChrome.favorited)),
  settleFollowChromeAccept: (): void => check(env, {}, judgeFollowChrome),
  settleNativeFxPinAccept: (): void => check(env, { when: () => usesNativeImmersiveChrome() }, noteFxKeys),
  // Compares the page's queue with the screen's. An empty queue on the page asks for nothing, and
  // a missing answer becomes null rather than a count of 0, so silence isn't turned into an empty
  // queue here.
  settleNativeQueueAccept({ count: want, queueIndex: index }: ScreenQueue): void {
    const read = () => ask('getQueueState').then(answer => (answer ? readReport(answer) : null));
    check(env, { when: () => want > 0, read }, ({ on }) => {
      if (!on('count')) probe('native-queue.open', { reason: 'java-empty', want, index, javaCount: 0 });
    });
  },
});
