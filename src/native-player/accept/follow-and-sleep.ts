/** The way out of reading along takes the place of the sleep key, and neither may lie under the phone's own bar. */
import { flag, probe } from '../../kernel/probe';
import type { Report } from '../screen/screen-reads';
import { each, first, type Row } from './check-frame';

/**
 * Judges two sets of facts from a report that the caller has already read, without waiting or
 * asking the screen itself. The first function weighs the sleep key against reading along, then
 * the turn of the hint, and ends with a record of the whole chrome whether or not anything is
 * wrong. The second works out the lower edges of the sleep and play keys and holds them against
 * the phone's bar.
 */
export function judgeFollowChrome({ n, on, text }: Report): void {
  const [layout, kind, chrome] = [text('chromeLayout'), text('followHintKind'), text('chromeKind')];
  const follow = flag(on('followRead'));
  const turns = { hintRot: n('followHintRot'), playFabRot: n('playFabRot'), kind };
  const rows: Row[] = [
    [follow && on('cloudSleepVis'), 'sleep-on-follow'],
    [!follow && layout === 'short' && !on('cloudSleepVis') && n('progressInline') >= 0, 'sleep-off-missing'],
  ];
  first('follow-read.sleep', rows, {
    followRead: follow,
    ...turns,
    layout,
    exitKind: text('followExitKind'),
    recDot: n('followRecDot'),
    sleepVis: n('cloudSleepVis'),
    sleepShell: n('playerSleepVis'),
    sleepA: n('sleepAlpha', -1),
    key: `frch:${follow}:${layout}:${kind}`,
  });
  each('player.follow-read.hint', [[follow && kind === 'land', 'land-rot']], turns);
  const [study, hint, exit, sleep, myRead] = ['studyVis', 'hintVis', 'exitVis', 'sleepTok', 'myReadVis'].map(
    text,
  );
  // The key leaves out hint, sleep and myRead, so a change in one of them alone comes under the
  // same key.
  probe('follow-read.chrome', {
    reason: 'native',
    mode: '',
    chrome,
    kind,
    layout,
    follow,
    study,
    hint,
    exit,
    sleep,
    myRead,
    wall: Date.now(),
    key: `nch:${chrome}:${layout}:${kind}:${study}:${exit}`,
  });
}

export function judgeSleepKey({ n, on, text, numbers }: Report): void {
  const layout = text('chromeLayout');
  const [sleepBot, playBot] = [n('sleepGY') + n('sleepH'), n('playGY') + n('playH')];
  const isMeasured = n('screenH') > 8;
  const isUnpadded = layout !== 'land' && !on('overlayPadB');
  // With screenH 800 and navB 48 the limit is 760, 8 of it leeway: a bottom of 760 passes, 761
  // doesn't. Without a measured screen or bar nothing counts as under it.
  const isUnderBar = (bottom: number) => isMeasured && on('navB') && bottom > n('screenH') - n('navB') + 8;
  const rows: Row[] = [
    [layout === 'short' && isMeasured && !on('cloudSleepVis') && !on('followRead'), 'sleep-gone'],
    [isUnpadded && isMeasured && !on('navB'), 'nav-zero'],
    [isUnpadded && on('navB'), 'pad-miss'],
    [on('cloudSleepVis') && isUnderBar(sleepBot), 'sleep-under-nav'],
    [layout === 'long' && isUnderBar(playBot), 'play-under-nav'],
  ];
  const facts = numbers('cloudSleepVis sleepGY sleepH overlayPadB navB screenH playGY playH');
  first('native-chrome.sleep', rows, { ...facts, layout, sleepBot, playBot, key: `sleep-nav-${layout}` });
}
