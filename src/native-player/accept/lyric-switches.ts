/** The keys for pinyin, translation and the long view: do they show, and do they work? */
import type { ScreenLyrics } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import {
  ask,
  nativeUsesFog,
  offers,
  type Report,
  readReport,
  usesNativeImmersiveChrome,
} from '../screen/screen-reads';
import type { ScreenState } from '../screen/screen-state';
import { check, each, first, type Row } from './check-frame';

/**
 * Compares what was asked of the lyric keys and the view with what the screen reports back. One
 * check gets its report from the caller; the others ask for one through check and judge it when it
 * comes. Tables that end in a row of plain true also record success, while those of the view
 * toggle speak up only on a fault.
 */
const TOGGLE = 'native-lyrics.toggle';
const VIEW = 'native-lyrics.view';

const readLyrics = () => ask('getLyricsState').then(state => (state ? readReport(state) : null));

export const lyricChecks = (env: ScreenState) => ({
  settleNativeChromeAccept(trackId: string, { hasPinyin, hasTrans }: ScreenLyrics, state: Report): void {
    if (!state.has('pyVisible')) return;
    // Only what the work has can be missing: without pinyin, a pinyin key that doesn't show is
    // right.
    const areGone = (hasPinyin && !state.on('pyVisible')) || (hasTrans && !state.on('yiVisible'));
    first(
      'native-lyrics.chrome',
      [
        [areGone, 'buttons-gone'],
        [true, 'ok'],
      ],
      {
        trackId,
        showing: 1,
        wantPy: flag(hasPinyin),
        wantYi: flag(hasTrans),
        ...state.flags('canPinyin canTrans pyVisible yiVisible'),
        ...state.numbers('pyCount yiCount'),
      },
    );
  },
  settleNativeToggleAccept(pinyin: boolean, translation: boolean): void {
    const asked = { pyOn: flag(pinyin), yiOn: flag(translation) };
    // Outside the immersive chrome the lyrics state tells whether pinyin and translation are
    // shown. Within it pyNeed and pyHave are compared instead, and the translation asked for goes
    // into the record without being judged.
    if (!usesNativeImmersiveChrome()) {
      return check(env, { read: readLyrics }, ({ on, numbers }) => {
        const shown = { pyShown: flag(on('pinyinShown')), yiShown: flag(on('transShown')) };
        const rows: Row[] = [
          [pinyin && !shown.pyShown, 'py-empty'],
          [translation && !shown.yiShown, 'yi-empty'],
          [true, 'ok'],
        ];
        first(TOGGLE, rows, {
          via: 'click',
          ...asked,
          ...shown,
          ...numbers('pyCount yiCount'),
          ...numbers('lineMult pyH', -1),
        });
      });
    }
    if (!offers('getChromeState')) return probe(TOGGLE, { ...asked, reason: 'no-plugin', key: 'toggle' });
    check(env, { read: 'lyrics' }, ({ n, on, numbers }) => {
      const isDue = pinyin && on('pyNeed');
      // With pyNeed 10, a pyHave of 12 is 'py-misalign' and 0 is 'py-empty'; 7 passes as long as
      // there are divineChars. If no pinyin is needed, neither row can hold.
      const rows: Row[] = [
        [isDue && n('pyHave') > n('pyNeed'), 'py-misalign', 'py-align'],
        [isDue && !(on('divineChars') && on('pyHave')), 'py-empty'],
        [true, 'ok'],
      ];
      first(TOGGLE, rows, { ...asked, ...numbers('pyNeed pyHave divineChars') });
    });
  },
  settleClassicView: (): void =>
    check(env, {}, ({ on, numbers }) => {
      // The vinyl belongs to the short view: seen in the long one it is a fault, and gone from the
      // short one it is a fault only if vinyl is on.
      const rows: Row[] = [
        [on('lyricLong') && on('vinylVis'), 'vinyl-on-long'],
        [!on('lyricLong') && on('vinyl') && !on('vinylVis'), 'vinyl-off-short'],
        [true, 'classic-ok'],
      ];
      first(VIEW, rows, { ...numbers('lyricLong vinylVis vinyl'), key: 'classic-view' });
    }),
  settleViewToggle(before: string, after: string): void {
    check(env, { when: () => nativeUsesFog(), read: 'lyrics' }, ({ on }) =>
      each(VIEW, [[!on('visibleLyrics'), 'vanished']], { before, after, visible: 0 }),
    );
    check(env, {}, ({ n, text }) => {
      const h = n('transportPlayH');
      // The lower limit is for the short layout: 139 is too small, 140 is enough, and 0 raises
      // nothing.
      each(
        'native-chrome.transport',
        [[text('chromeLayout') === 'short' && h > 0 && h < 140, 'play-small']],
        { h, after },
      );
    });
  },
});
