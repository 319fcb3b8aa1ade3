/**
 * The layers that lie over the page, newest on top, each with an entry of the page's history,
 * so that Back closes what the user sees last and never leaves the page beneath it.
 */

import { openScreenThat } from '../kernel/history/covering-screens';
import {
  historyKey,
  onceHistoryRests,
  pressBack,
  pushEntry,
  stepBack,
  stepsSince,
} from '../kernel/history/history-steps';
import { takeFocus } from '../kernel/history/take-focus';
import { onNative } from '../kernel/native-bridge';
import { probe } from '../kernel/probe';
import { readText, removeStored, writeText } from '../kernel/storage/storage';
import { throwLater } from '../kernel/throw-later';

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

interface Entry {
  key: string;
  closer: Closer;
  /** The key of its entry in the history. */
  at?: string;
  giveFocusBack?(): void;
}

const RESUME_TAB = 'lmr_resume_tab';

const messagesOpen = () => Boolean(openScreenThat('ownsBack'));

function runCloser({ key, closer, giveFocusBack }: Entry): void {
  probe('overlay-stack.close', { reason: 'closer', stackKey: key, key: `stk-${Date.now()}` });
  try {
    closer();
  } catch (error) {
    // The layer counts as closed all the same.
    throwLater(error);
  }
  giveFocusBack?.();
}

interface Stack extends OverlayStack {
  keys(): string[];
  /** The history has left the topmost layer's entry behind. */
  isStranded(): boolean;
}

export function createOverlayStack(): Stack {
  let entries: Entry[] = [];

  function without(key: string): void {
    entries.find(entry => entry.key === key)?.giveFocusBack?.();
    entries = entries.filter(entry => entry.key !== key);
  }

  return {
    keys: () => entries.map(entry => entry.key),
    isStranded: () => stepsSince(entries[entries.length - 1]?.at ?? '') < 0,
    push(name, closer, layer) {
      const key = String(name ?? '');
      if (!key || typeof closer !== 'function') return;
      const top = entries[entries.length - 1];
      if (top?.key === key) {
        top.closer = closer;
        return;
      }
      const entry: Entry = { key, closer, giveFocusBack: layer && takeFocus(layer) };
      entries.push(entry);
      pushEntry({ lmrOverlay: key });
      onceHistoryRests(() => {
        entry.at = historyKey();
      });
    },
    contains: key => entries.some(entry => entry.key === String(key ?? '')),
    isOpen: () => entries.length > 0,
    closeTop(fromPop) {
      const top = entries.pop();
      if (!top) return false;
      runCloser(top);
      if (fromPop !== true) stepBack();
      return true;
    },
    closeUntil(key) {
      const at = entries.map(entry => entry.key).lastIndexOf(String(key ?? ''));
      if (at < 0) return false;
      const closing = entries.splice(at).reverse();
      closing.forEach(runCloser);
      stepBack(closing.length);
      return true;
    },
    discard(name) {
      if (!entries.length) return false;
      const key = String(name ?? '');
      if (entries[entries.length - 1]!.key === key) {
        entries.pop()!.giveFocusBack?.();
        stepBack();
      } else without(key);
      return true;
    },
    detach: key => without(String(key ?? '')),
    rememberResumeTab: tab => void writeText(RESUME_TAB, String(tab ?? ''), 'session'),
    consumeResumeTab() {
      const tab = readText(RESUME_TAB, '', 'session');
      removeStored(RESUME_TAB, 'session');
      return tab;
    },
  };
}

export function installOverlayStack(): void {
  const stack = createOverlayStack();
  const names = () => ({ top: stack.keys().pop(), keys: stack.keys().join(',') });

  function onPop(): void {
    if (messagesOpen() || !stack.isOpen()) return;
    const exportView = document.getElementById('lmr-doc-export');
    if (exportView && !exportView.hidden) {
      // The app's own pops never get here, so none are left to ignore.
      probe('overlay-stack.pop', { reason: 'doc', ...names(), ignore: 0, key: 'doc-pop' });
    }
    stack.closeTop(true);
    // A layer that opened while Back was on its way has lost its entry together with the one below.
    while (stack.isStranded()) stack.closeTop(true);
  }

  function onBackButton(canGoBack: boolean): void {
    // A question that comes unasked, over any screen, has no entry of its own.
    const question = document.querySelector('[data-takes-back]:not([hidden])');
    const messages = messagesOpen();
    if (question) {
      question.dispatchEvent(new Event('cancel'));
    } else if (stack.isOpen() && !messages) {
      probe('overlay-stack.hwback', {
        reason: 'btn',
        ...names(),
        canGo: canGoBack ? 1 : 0,
        key: 'hwback',
      });
      stack.closeTop(!canGoBack);
    } else if (canGoBack) {
      pressBack();
    } else if (messages) {
      window.goBack?.(true);
    }
  }

  window.LmrOverlayStack = stack;
  window.LmrShellDoor?.register('shell.overlay', stack);
  window.addEventListener('popstate', onPop);
  window.addEventListener('pageshow', event => {
    if (!event.persisted) return;
    const tab = stack.consumeResumeTab();
    if (tab) window.LmrContentApp?.switchTab(tab);
  });
  onNative('Lifecycle', 'backButton', event => onBackButton(event?.canGoBack === true));
}
