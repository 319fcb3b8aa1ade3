/** Which keys show where: on the cream page, in the three immersive layouts, on the random page. */
import { luminance, parseColour } from '../../kernel/colour';
import { flag, probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import { currentFullModeId, offers, type Report, usesNativeImmersiveChrome } from '../screen/screen-reads';
import type { ScreenState } from '../screen/screen-state';
import { allAbove, check, first, isOther, isTall, type Row } from './check-frame';
import { judgeFollowChrome, judgeSleepKey } from './follow-and-sleep';

const SPLIT = 'native-chrome.split';

/**
 * Records at most one reason, and none for a page that passes, because no row here holds
 * unconditionally.
 */
function judgeMinimal({ n, on, text, numbers, texts }: Report): void {
  const [title, actions] = [n('titleGY'), n('actionsGY')];
  const ink = parseColour(text('sleepInk'));
  // Rows without a key share minimal, as does the search row, whose empty key only makes room for
  // its fields. Heights of 0 are skipped as not measured. A title at 100 with the close key at 117
  // is 17 apart and fails, 116 passes; with the actions at 500 the title may stand at 460 but not
  // at 461. A sleep ink that cannot be parsed is not judged.
  const rows: Row[] = [
    [on('orientVis'), 'orient-visible'],
    [on('lockVis'), 'lock-visible'],
    [on('modeBtnVis'), 'mode-btn'],
    [on('queueBtnVis'), 'queue-btn'],
    [on('playerSleepVis'), 'player-sleep'],
    [!on('jiaohuModeVis'), 'jiaohu-mode'],
    [!on('transportQueueVis'), 'transport-queue'],
    [!on('cloudSleepVis') && !on('followRead'), 'cloud-sleep'],
    [n('overlayRot') === 90 || on('rotated'), 'fake-land'],
    [on('glOn') || on('fogShown'), 'fog'],
    [isOther(text('bgKind'), 'none'), 'bg-not-none'],
    [!on('jiaohuBelow'), 'jiaohu-top'],
    [text('colGravity') === 'bottom' || on('colWrap'), 'column-wrap', 'minimal-pin'],
    [isOther(text('lyricParent'), 'column'), 'lyrics-not-column', 'minimal-pin'],
    [
      allAbove(0, n('closeGY'), title) && Math.abs(n('closeGY') - title) > 16,
      'title-not-close',
      'minimal-pin',
    ],
    [allAbove(0, actions, title) && title > actions - 40, 'title-at-jiaohu', 'minimal-pin'],
    [actions > 0 && n('lyricBottom') > actions + 8, 'lyric-past-play', 'minimal-pin'],
    [!on('searchVis'), 'search-btn', '', numbers('searchVis')],
    [on('sleepOn') && !text('sleepLabel').includes(':'), 'sleep-clock', 'minimal-sleep', texts('sleepLabel')],
    [on('sleepOn') && ink && luminance(ink) >= 180, 'sleep-ink', 'minimal-sleep', texts('sleepInk pageInk')],
  ];
  first('native-chrome.minimal', rows, {
    key: 'minimal',
    ...texts('modeId bgKind colGravity lyricParent'),
    ...numbers(`glOn fogShown lockVis orientVis modeBtnVis queueBtnVis playerSleepVis jiaohuModeVis transportQueueVis
      cloudSleepVis jiaohuBelow overlayRot rotated colWrap titleGY closeGY lyricBottom playGY actionsGY cutT`),
  });
}

/**
 * The empty third entry in many rows only reaches the fields behind it: record ignores an empty
 * key and keeps the common one of the layout.
 */
function splitRows({ n, on, has, text, numbers, texts }: Report): Row[] {
  const layout = text('chromeLayout');
  // Land counts as tall too, so the rows on the pinyin key and the actions that are named after
  // long also judge a turned screen.
  const [short, land, tall] = [layout === 'short', layout === 'land', isTall(layout)];
  const showsPinyinKey = n('pyVis', 8) === 0;
  const keys = { playH: n('transportPlayH'), skipH: n('skipBoxH'), loopH: n('loopBoxH') };
  // Play must be larger than skip, and skip at least as large as loop. Heights of 60, 44 and 48
  // fail on the second part, 60, 48 and 48 pass. The row below asks this only when all three are
  // above 0.
  const isGraded = keys.playH > keys.skipH && keys.skipH >= keys.loopH;
  // Measured against the other gap and not a fixed size: with a jiaohuGap of 10, a modeYiGap of 34
  // is accepted and 35 is too wide.
  const isGapWide = on('jiaohuGap') && n('modeYiGap') > n('jiaohuGap') + 24;
  // Needs a measured screen and a reported progressInline, so that a report without the field is
  // not taken for a stacked bar.
  const isStacked = n('screenH') >= 8 && has('progressInline') && n('progressInline') !== 1;
  const bar = { overlayOn: flag(on('showing')), top: n('progressGap', -1) };
  const status = { ...numbers('statusHidden'), ...texts('chromeKind') };
  return [
    [isOther(text('lyricParent'), 'host', 'none'), 'lyrics-not-host'],
    [on('downloadVis'), 'download-shown', '', { downloadVis: 1 }],
    [on('jiaohuOrphan'), 'jiaohu-orphan', '', { jiaohuOrphan: 1 }],
    [
      on('commentCount') && !on('commentBadgeVis'),
      'comment-badge',
      '',
      numbers('commentCount commentBadgeVis'),
    ],
    [on('iconTextOn'), 'icon-text', '', { iconTextOn: 1 }],
    [short && showsPinyinKey, 'py-on-short'],
    [short && isGapWide, 'mode-yi-gap', '', numbers('modeYiGap jiaohuGap')],
    [short && allAbove(0, ...Object.values(keys)) && !isGraded, 'transport-size', '', keys],
    [short && n('queueEnd') > n('screenW') + 4, 'transport-overflow', '', numbers('queueEnd screenW')],
    [land && !on('overlayFill'), 'land-unfilled', '', numbers('overlayFill')],
    [tall && showsPinyinKey, 'py-on-long'],
    [layout === 'long' && on('chromeOn') && !on('statusHidden'), 'status-on-long', '', status],
    [tall && n('actionsVis', 8) === 0, 'jiaohu-on-long'],
    [land && text('landFabParent') !== 'overlay', 'land-fab-not-strip', '', numbers('overlayRot')],
    [
      short && isStacked,
      'progress-stack',
      '',
      { ...bar, ...numbers('screenH playW progressInline seekFirst progressVertical') },
    ],
  ];
}

/**
 * Judges the report it is given at once, without the waits and the questions about mode and phase
 * that check would add.
 */
function judgeRandomPage({ n, on, numbers, flags }: Report): void {
  const [playX, playW, hostX, hostW] = [n('rPlayX', -1), n('rPlayW'), n('rHostX', -1), n('rHostW')];
  // The centres are compared only when both places and both widths are known. A 64 wide key at 100
  // has its centre at 132, a 300 wide host at 0 has it at 150; 18 apart is within the 24 allowed.
  const isPlaced = playX >= 0 && hostX >= 0 && allAbove(0, playW, hostW);
  // Any one of these makes ui-miss; which one it was can be told from the numbers recorded with
  // it. A play key 63 wide is too small and 64 is enough, while a width of 0 is left out of that
  // test.
  const misses = [
    on('colV') || on('searchV') || n('playVisW') >= 72,
    playW > 0 && playW < 64,
    on('rTitleT') && n('rTitleT') + 8 < n('rVinylT'),
    on('rFavT') && n('rFavT') < n('rVinylT'),
    isPlaced && Math.abs(playX + playW / 2 - hostX - hostW / 2) > 24,
    n('rPlayOn', -1) >= 0 && on('rPlayOn') !== on('playing'),
    n('rCloseT', -1) >= 0 && n('rCloseT') < n('cutTop'),
  ];
  // A hidden host outranks all misses, since the places of its contents mean little then.
  const reason = !on('rHostV') ? 'host-miss' : misses.includes(true) ? 'ui-miss' : 'ok';
  // The door has to be there by now, as the exclamation mark checks nothing when the code runs. A
  // part that is absent or has no accept is passed over.
  const page = window.LmrRandomRoomDoor!.part<{ accept?(name: string, fields: ProbeExtra): void }>(
    'rand.page',
  );
  // A good page is recorded too, but only a bad one sets persist.
  page?.accept?.('random.page', {
    via: 'js',
    persist: reason !== 'ok',
    key: 'random-ui',
    reason,
    favT: n('rFavT'),
    vinylT: n('rVinylT'),
    ...numbers('rHostV colV rTitleT rPlayW rHostW rFavT rVinylT searchV playVisW cutTop'),
    ...numbers('rPlayX rHostX rPlayOn rCloseT', -1),
    ...flags('playing'),
  });
}

export const layoutChecks = (env: ScreenState) => ({
  settleNativeChromeMinimalAccept: (): void =>
    check(env, { when: () => currentFullModeId() === 'minimal', frames: 2 }, judgeMinimal),
  settleRandomPageAccept: judgeRandomPage,
  settleNativeChromeSplitAccept(asked: string): void {
    // What is spread last wins, and the asked layout serves as the key because no report may have
    // come.
    const fail = (reason: string, more = {}) =>
      probe(SPLIT, { reason, layout: asked, key: `split-${asked}`, ...more });
    const onFailure = (error: unknown) => fail('state-throw', { err: messageOf(error) });
    // A report can be empty although the plugin offers the call, and that is let pass. Only a
    // plugin without it is recorded.
    const onNoReport = () => offers('getChromeState') || fail('no-plugin');
    // Neither frames nor ms is given, so the state is read without a wait. An error thrown while
    // judging reaches onFailure as well, not only a failed read.
    check(env, { when: () => usesNativeImmersiveChrome(), read: 'lyrics', onNoReport, onFailure }, report => {
      if (report.text('stateErr')) return onFailure(report.text('stateErr'));
      // These two judge on their own before the split table, so what they find neither replaces
      // nor stops its record.
      judgeSleepKey(report);
      judgeFollowChrome(report);
      // The reported layout goes before the asked one in the record and its key. The rows use the
      // reported one alone, so when it is empty none of those bound to a layout can hold.
      const layout = report.text('chromeLayout') || asked;
      const facts = {
        ...report.texts('lyricParent pyParent landFabParent'),
        ...report.numbers('actionsVis pyVis', -1),
      };
      first(SPLIT, splitRows(report), { ...facts, layout, key: `split-${layout}` });
    });
  },
});
