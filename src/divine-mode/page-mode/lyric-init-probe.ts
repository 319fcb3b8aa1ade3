/**
 * A developer's tool, in no bundle: records how the first line of a hosting page comes up, and prints a
 * report after three seconds. `/dev/page-mode?probe` runs it.
 */
import { oncePageParsed } from '../../kernel/once-page-parsed';
import { bodyHas, isDivine } from '../page-marks';
import { all } from './page-manager';

type Snapshot = ReturnType<typeof readPage> & { timestamp: number; mode: string };
type Watched = keyof typeof HOOK_FLAGS;

const HOOK_FLAGS = {
  renderLyricsWithTranslation: '__renderLyricsHookInstalled',
  updateCurrentLyrics: '__lyricInitDebugHookInstalled',
};
const WATCHED = Object.keys(HOOK_FLAGS) as Watched[];
const MAIN_LINE = ':is(.lyric-line, .short-lyric-line):not(.translation)';
const REPORT_MS = 3000;
const GIVE_UP_MS = 5000;

const page = () => window as unknown as Record<string, unknown>;
const audio = () => window.audioManager?.audio;
const list = (long: unknown) => document.getElementById(long ? 'lyric-content' : 'lyrics-container');
const time = (line: HTMLElement, name: 'start' | 'end') => Number(line.dataset[name]) || null;

const describe = (line: HTMLElement, length = 20) => ({
  text: line.textContent!.trim().slice(0, length),
  hasActive: line.classList.contains('active'),
  dataStart: time(line, 'start'),
  dataEnd: time(line, 'end'),
  container: line.closest('#lyrics-container, #lyric-content')?.id ?? 'unknown',
});

const activeLines = () => all(':is(.lyric-line, .short-lyric-line).active').map(line => describe(line));

function firstLine() {
  const element = list(window.isLongMode)?.querySelector<HTMLElement>(MAIN_LINE);
  if (!element) return { found: false, element: null };
  const { display, visibility, opacity } = getComputedStyle(element);
  const isVisible = display !== 'none' && visibility !== 'hidden';
  return { found: true, element, ...describe(element), isVisible, display, visibility, opacity };
}

function listState(element: HTMLElement | null) {
  const display = element && getComputedStyle(element).display;
  const hasActiveLines = element?.querySelectorAll('.active').length ?? 0;
  return { exists: element !== null, visible: element && display !== 'none', display, hasActiveLines };
}

function readPage() {
  const { currentTime, duration, paused = null, readyState = null } = audio() ?? {};
  const { isLongMode = null, lyricDisplayMode = null, showTranslation = null } = page();
  return {
    audioState: { currentTime: currentTime || null, duration: duration || null, paused, readyState },
    lyricState: {
      firstLine: firstLine(),
      activeLines: activeLines(),
      container: { lyricsContainer: listState(list(false)), lyricContent: listState(list(true)) },
    },
    settings: { isLongMode, lyricDisplayMode, showTranslation },
  };
}

function firstLineDetail() {
  const isLongMode = window.isLongMode || bodyHas('long-mode');
  const line = list(isLongMode)?.querySelector<HTMLElement>(MAIN_LINE);
  if (!line)
    return {
      found: false,
      isLongMode,
      lyricContentExists: !!list(true),
      lyricsContainerExists: !!list(false),
    };
  const now = audio()?.currentTime ?? Number.NaN;
  return {
    ...describe(line, 30),
    audioCurrentTime: audio()?.currentTime,
    audioDuration: audio()?.duration,
    audioPaused: audio()?.paused,
    shouldBeActive: Number(line.dataset['start']) <= now && now <= Number(line.dataset['end']),
    containerVisible: listState(list(isLongMode)).visible,
  };
}

function callState(name: Watched) {
  const lines = activeLines();
  if (name === 'updateCurrentLyrics') return { activeLinesCount: lines.length, activeLines: lines };
  const [first] = all(MAIN_LINE);
  return {
    lyricContent: list(true)?.innerHTML.length ?? 0,
    lyricsContainer: list(false)?.innerHTML.length ?? 0,
    activeLinesCount: lines.length,
    ...(first && { firstLineHasActive: first.matches('.active'), firstLineDataStart: time(first, 'start') }),
  };
}

/** Until `step` answers true, or the time is up. */
function repeat(everyMs: number, forMs: number, step: () => unknown): void {
  const timer = setInterval(() => step() && clearInterval(timer), everyMs);
  setTimeout(() => clearInterval(timer), forMs);
}

export function installLyricInitProbe(): void {
  const snapshots: Record<string, Snapshot | null> = {
    initialDOM: null,
    afterRender: null,
    afterUpdateCurrentLyrics: null,
    afterDivineModeInit: null,
  };
  const events: { time: number; name: string; data: unknown }[] = [];
  const log = { startTime: Date.now(), mode: '', events, snapshots };
  const elapsed = () => Date.now() - log.startTime;

  function note(name: string, data: unknown = {}): void {
    events.push({ time: elapsed(), name, data });
    console.log(`[字幕初始化调试] [${elapsed()}ms] ${name}`, data);
  }

  function snapshot(name: string): void {
    snapshots[name] = { timestamp: elapsed(), mode: log.mode, ...readPage() };
    note(`快照: ${name}`, snapshots[name]);
  }

  const awaitsHook = (name: Watched) => typeof page()[name] === 'function' && !page()[HOOK_FLAGS[name]];

  function hook(name: Watched): void {
    if (!page()[name]) note(`${name} 函数不存在，可能还未加载`);
    if (!awaitsHook(name)) return;
    const original = page()[name] as (...given: unknown[]) => unknown;
    const isUpdate = name === 'updateCurrentLyrics';
    page()[HOOK_FLAGS[name]] = true;
    page()[name] = function (this: unknown, ...given: unknown[]) {
      const callStack = new Error().stack?.split('\n').slice(2, 5) ?? [];
      const facts = isUpdate
        ? { time: given[0], audioCurrentTime: audio()?.currentTime, isLongMode: window.isLongMode }
        : { showTranslation: given[0] };
      note(`${name} 被调用`, { ...facts, callStack });
      note(`${name} 调用前状态`, callState(name));
      setTimeout(() => {
        note(`${name} 调用后状态`, callState(name));
        snapshot(isUpdate ? 'afterUpdateCurrentLyrics' : 'afterRender');
      }, 10);
      return original.apply(this, given);
    };
    note(`已Hook ${name}`);
  }

  function watchActiveClass(): void {
    const observer = new MutationObserver(records => {
      for (const { target, oldValue } of records) {
        const line = target as HTMLElement;
        if (!line.matches('.active, .active-translation') || oldValue?.includes('active')) continue;
        note('检测到 .active 类添加', {
          element: line.tagName,
          ...describe(line),
          isFirstLine: line === all(MAIN_LINE)[0],
        });
      }
    });
    for (const element of all('#lyrics-container, #lyric-content')) {
      observer.observe(element, { subtree: true, attributeFilter: ['class'], attributeOldValue: true });
    }
    note('已设置 MutationObserver 监听 .active 类');
  }

  function report(): void {
    console.group('=== 字幕初始化流程调试报告 ===');
    console.log('模式:', log.mode);
    console.log('总耗时:', elapsed());
    console.group('事件时间线');
    for (const { time, name, data } of events) console.log(`[${time}ms] ${name}`, data);
    console.groupEnd();
    console.group('快照对比');
    for (const [name, taken] of Object.entries(snapshots)) {
      console.group(name);
      if (taken) {
        console.log('第一行字幕:', taken.lyricState.firstLine);
        console.log('激活行数量:', taken.lyricState.activeLines.length);
        console.log('容器状态:', taken.lyricState.container);
        console.log('音频状态:', taken.audioState);
        console.log('设置:', taken.settings);
      }
      console.groupEnd();
    }
    console.groupEnd();
    console.groupEnd();
    page()['__lyricInitDebugLog'] = log;
    console.log('调试日志已保存到 window.__lyricInitDebugLog');
  }

  function start(): void {
    note('调试脚本初始化');
    WATCHED.filter(awaitsHook).forEach(hook);
    log.mode = window.isLongMode || bodyHas('long-mode', 'portrait-long-mode') ? 'long' : 'short';
    note('检测到模式', { mode: log.mode, isLongMode: window.isLongMode });
    setTimeout(() => {
      const noteFirstLine = () => note('第一行字幕详细信息', firstLineDetail());
      snapshot('initialDOM');
      noteFirstLine();
      WATCHED.forEach(hook);
      watchActiveClass();
      for (let round = 1; round <= 10; round++) setTimeout(noteFirstLine, round * 50);
    });
    repeat(50, GIVE_UP_MS, () => {
      if (!window.DivineModeManager || !isDivine()) return false;
      note('检测到神光模式已激活');
      return setTimeout(() => snapshot('afterDivineModeInit'), 200);
    });
    setTimeout(report, REPORT_MS);
  }

  WATCHED.filter(awaitsHook).forEach(hook);
  oncePageParsed(start);
  repeat(10, GIVE_UP_MS, () => {
    for (const name of WATCHED.filter(awaitsHook)) {
      note(`检测到 ${name} 函数已加载，立即Hook`);
      hook(name);
    }
    return WATCHED.every(name => page()[HOOK_FLAGS[name]]);
  });
}
