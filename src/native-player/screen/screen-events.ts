/** What the screen tells the page. */
import { isOn, type NativeEvents, onNative } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import { writeText } from '../../kernel/storage/storage';
import { wholeNumber } from '../../kernel/text/whole-number';
import { currentCore } from '../../player-shell/core/current-core';
import { pushNativeSleep, sleepTimerApi } from './action-chrome';
import { handleNativePlayerAction } from './action-dispatch';
import { onClosed } from './close';
import { syncNativeCloudChrome, syncNativeImmersiveOrient } from './immersive-chrome';
import { pushNativePlayerModes } from './mode-table';
import { mirrorPageToasts } from './page-toasts';
import { bodyHas, fullPlayerApi, nativeModeSpec, offers, usesNativeImmersiveChrome } from './screen-reads';
import { env } from './screen-state';
import { pushNativeLoop, pushNativePlayerQueue } from './track-push';
import { markSheetOut, nativeToast } from './web-host';
import { bindNativeSheetHitProbe } from './web-sheets';

type Events = NativeEvents['LumoraPlayerUi'];

const LOOP_TOAST_MS = 800;

/**
 * The mapped type asks for a handler for each event name in Events, so a new event there fails to
 * compile until it is handled here. bindNativePlayerUiClosed registers each entry under its own
 * key.
 */
const HANDLERS: { [Name in keyof Events]: (told: Events[Name]) => unknown } = {
  // Looks the callback up when the event comes: each opening puts its own resolver into env, and
  // passing env.onSheetIn itself would keep the empty function it starts with.
  opened: () => env.onSheetIn(),
  sheetOut() {
    markSheetOut(true);
    env.checks?.settleSheetOut();
  },
  closed: onClosed,
  lyricChrome,
  lyricViewToggle,
  queuePick({ index }) {
    const core = currentCore();
    // The index may come as a number or as text: "2" picks the third row. Text that isn't a number
    // gives NaN, and like a place past the end it finds no track, so nothing is played.
    const row = Number.parseInt(String(index), 10);
    const track = core?.queue[row];
    if (!track) return;
    core.stampClick(track);
    core.playAt(row).catch(() => {});
  },
  modeSheet: pushNativePlayerModes,
  modePick,
  // Only locking goes on to the checks; a message that the lock was released ends here.
  lock: ({ locked }) => isOn(locked) && env.checks?.settleNativeLockHideAccept(),
  lockChrome: told => env.checks?.settleNativeLockRevealAccept(told),
  orient,
  loopCycle,
  sleepPick,
  action(told) {
    window.LmrTaps?.onPhone();
    handleNativePlayerAction(told);
  },
};

let isBound = false;

/** Once, before the first opening. */
export function bindNativePlayerUiClosed(): void {
  // In a shell without the open call isBound stays false, so a later call looks again. Once bound,
  // a second call would register each handler twice, and one tap would then act twice.
  if (isBound || !offers('open')) return;
  isBound = true;
  for (const [event, handle] of Object.entries(HANDLERS)) {
    // The handlers take their argument apart at once, which would throw on null, so a message
    // without a body becomes an empty object. The cast is needed because Object.entries loses
    // which payload belongs to which event.
    onNative('LumoraPlayerUi', event as keyof Events, told => handle((told ?? {}) as never));
  }
  sleepTimerApi()?.onChange(pushNativeSleep);
  // A row of the screen's list is picked by its place.
  currentCore()?.on('queue', () => void pushNativePlayerQueue());
  mirrorPageToasts();
  bindNativeSheetHitProbe();
}

/** The screen has switched already. */
function lyricChrome({ pinyin, translation }: Events['lyricChrome']): void {
  // The choice is stored in any style, but the page's own view is set only where the mode has
  // immersive chrome. nativePlayerUiFields reads the same two keys back when it builds the next
  // push.
  const page = usesNativeImmersiveChrome() ? fullPlayerApi() : undefined;
  // An absent field means that this switch wasn't touched, and its stored value stays. False is a
  // real answer, so the test is for null and undefined and not for truth.
  if (pinyin !== undefined && pinyin !== null) {
    writeText('pinyinMode', String(isOn(pinyin)));
    page?.setPinyin(isOn(pinyin));
  }
  if (translation !== undefined && translation !== null) {
    writeText('translationMode', String(isOn(translation)));
    page?.setTranslation(isOn(translation));
  }
  env.checks?.settleNativeToggleAccept(isOn(pinyin), isOn(translation));
}

/** In the classic styles the screen switches by itself; in the others it waits for the page. */
function lyricViewToggle(): void {
  const page = fullPlayerApi();
  if (['classic', 'zhuokai'].includes(nativeModeSpec().lyric)) return env.checks?.settleClassicView();
  if (!page) return probe('native-lyrics.view', { reason: 'no-api', before: '', key: 'view' });
  const before = page.getLyricLayout();
  // Asked before the toggle, so that it tells what stood in the way beforehand. It is used only
  // when the layout comes out the same.
  const block = page.viewToggleBlock();
  page.toggleViewMode();
  const after = page.getLyricLayout();
  if (after === before)
    probe('native-lyrics.view', { reason: block || 'layout-unchanged', before, after, key: 'view' });
  syncNativeCloudChrome();
  env.checks?.settleViewToggle(before, after);
}

async function modePick({ id }: Events['modePick']): Promise<void> {
  if (!id) return;
  const { nativeUi } = nativeModeSpec(id);
  probe('native-mode.pick', { id, handoff: nativeUi ? 'native' : 'web', key: id });
  // Stays up for the whole of setMode. A rejection is swallowed below so that the flag is still
  // cleared afterwards; without an active view there is nothing to wait for, and it drops again at
  // once.
  env.nativeModeHandoff = true;
  await fullPlayerApi()
    ?.setMode(id)
    .catch(() => {});
  env.nativeModeHandoff = false;
  if (!nativeUi) env.checks?.settleNativeWebModeAccept(id);
}

function orient({ rotated }: Events['orient']): void {
  const on = (env.nativeFakeLandscape = isOn(rotated));
  void syncNativeImmersiveOrient();
  syncNativeCloudChrome();
  probe('native-orient.toggle', {
    reason: on ? 'land' : 'port',
    rotated: flag(on),
    webLyric: fullPlayerApi()?.getLyricLayout() ?? '',
    forcedLong: 0,
    bg: flag(on && bodyHas('lmr-native-immersive-bg')),
    key: on ? 'on' : 'off',
  });
  env.checks?.settleNativeOrientFogAccept();
  env.checks?.settleNativeChromeMinimalAccept();
}

function loopCycle(): void {
  const core = currentCore();
  if (!core) return;
  // The core must move on first: pushNativeLoop and the toast both read the mode from it and would
  // otherwise show the old one.
  core.cycleLoopMode();
  pushNativeLoop();
  nativeToast(core.getLoopMeta().label, LOOP_TOAST_MS);
  probe('native-loop.cycle', { reason: 'ok', key: 'toast', toastMs: LOOP_TOAST_MS });
}

function sleepPick(told: Events['sleepPick']): void {
  const timer = sleepTimerApi();
  if (!timer) return;
  const seconds = wholeNumber(told.seconds);
  // Minutes serve only for the words shown; the timer itself gets the exact seconds. 1500 seconds
  // read as 25 minutes, and 90 seconds read as 2 while the timer still runs for 90.
  const minutes = Math.round(seconds / 60);
  // The timer's own toast is turned off because nativeToast below says it on the screen. Zero
  // seconds means that the timer is to be cleared.
  if (seconds > 0) timer.setSeconds(seconds, String(minutes), { toast: false });
  else timer.clear();
  nativeToast(seconds > 0 ? `将在 ${minutes} 分钟后停止播放` : '已关闭定时');
  pushNativeSleep();
  probe('native-sleep.set', { seconds, key: String(seconds) });
}
