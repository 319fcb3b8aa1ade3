/** Back closes what the user sees last, and never leaves the page beneath it. Outsiders open layers by this facade. */
import { pressBack, stepBack } from '../../kernel/history/history-steps';
import { isForWord } from '../../kernel/is-for-word';
import { onNative } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { readText, removeStored, writeText } from '../../kernel/storage/storage';
import { createLayerStack, type LayerStack } from './layers';
import { takeFocus } from './take-focus';
import { watchTaps } from './tap-shield';

/** Hides the layer, and touches neither the stack nor the history. */
type Closer = () => void;

export interface OverlayStack {
  /**
   * A layer has opened. The same key again, while on top, only changes the closer. Its element, if
   * given, takes the focus, and gives it back by whichever road it leaves the stack.
   */
  push(key: string, closer: Closer, layer?: HTMLElement): void;
  contains(key: string): boolean;
  isOpen(): boolean;
  /** Closes the topmost layer; with `fromPop` its history entry is gone already. */
  closeTop(fromPop?: boolean): boolean;
  /** Closes the layer and all above it. */
  closeUntil(key: string): boolean;
  /** The layer has closed itself: its closer doesn't run, its history entry goes if it was on top. */
  discard(key: string): boolean;
  /** Like `discard`, but leaves the history alone. */
  detach(key: string): void;
  /** The tab to show when the page comes back. */
  rememberResumeTab(tab: string): void;
  consumeResumeTab(): string;
}

declare global {
  interface Window {
    LmrOverlayStack?: OverlayStack;
  }
}

const RESUME_TAB = 'lmr_resume_tab';

function createOverlayStack(stack: LayerStack): OverlayStack {
  const { layers, top, entries, forget } = stack;
  const named = (key: string) => entries().filter(entry => entry.key === String(key ?? ''));
  return {
    push(name, closer, layer) {
      const key = String(name ?? '');
      if (!key || typeof closer !== 'function') return;
      const entry = top();
      if (entry?.key === key) entry.leave = closer;
      else stack.add({ key, leave: closer, giveFocusBack: layer && takeFocus(layer) });
      window.LmrStatusBar?.sync();
    },
    contains: key => named(key).length > 0,
    isOpen: () => entries().length > 0,
    closeTop: fromPop => stack.back(fromPop === true, false),
    closeUntil: key => layers.close(String(key ?? '')),
    discard(key) {
      const entry = top();
      if (!entry) return false;
      if (entry.key === String(key ?? '')) {
        forget(entry);
        stepBack();
      } else named(key).forEach(forget);
      return true;
    },
    detach: key => named(key).forEach(forget),
    rememberResumeTab: tab => void writeText(RESUME_TAB, String(tab ?? ''), 'session'),
    consumeResumeTab() {
      const tab = readText(RESUME_TAB, '', 'session');
      removeStored(RESUME_TAB, 'session');
      return tab;
    },
  };
}

/** Publishes both facades. Tests begin with new ones. */
export function publishLayers(): LayerStack {
  const stack = createLayerStack();
  window.LmrLayers = stack.layers;
  window.LmrOverlayStack = createOverlayStack(stack);
  return stack;
}

export function installLayers(): void {
  const stack = publishLayers();
  watchTaps();
  const names = () => ({
    top: stack.top()?.key,
    keys: stack
      .entries()
      .map(({ key }) => key)
      .join(','),
  });

  function onPop(): void {
    if (!stack.top()) return;
    const exportView = document.getElementById('lmr-doc-export');
    if (exportView && !exportView.hidden) {
      // The app's own pops never get here, so none are left to ignore.
      probe('overlay-stack.pop', { reason: 'doc', ...names(), ignore: 0, key: 'doc-pop' });
    }
    stack.back(true);
    // A layer that opened while Back was on its way has lost its entry together with the one below.
    while (stack.isStranded()) stack.back(true);
  }

  let aimedAt = stack.top();

  /** Escape does what Back does, once for each press. */
  function onKey(event: KeyboardEvent): void {
    const { key, defaultPrevented, repeat } = event;
    if (key !== 'Escape' || isForWord(event) || defaultPrevented || !aimedAt) return;
    // A phone may take the key for its Back button, too, when the page has no use for it.
    event.preventDefault();
    if (!repeat && aimedAt === stack.top()) stack.back(false);
  }

  function onBackButton(canGoBack: boolean): void {
    if (stack.top()) {
      probe('overlay-stack.hwback', {
        reason: 'btn',
        ...names(),
        canGo: canGoBack ? 1 : 0,
        key: 'hwback',
      });
      stack.back(!canGoBack);
    } else if (canGoBack) pressBack();
  }

  // What lay on top may answer Escape itself. It is gone by the time the key gets to the window's end.
  window.addEventListener('keydown', () => (aimedAt = stack.top()), true);
  window.addEventListener('keydown', onKey);
  window.LmrShellDoor?.register('shell.overlay', window.LmrOverlayStack!);
  window.addEventListener('popstate', onPop);
  window.addEventListener('pageshow', event => {
    if (!event.persisted) return;
    const tab = window.LmrOverlayStack!.consumeResumeTab();
    if (tab) window.LmrContentApp?.switchTab(tab);
  });
  onNative('Lifecycle', 'backButton', event => onBackButton(event?.canGoBack === true));
}
