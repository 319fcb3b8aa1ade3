/**
 * The layers that lie over the page, newest on top. Whoever opens one tells what it is. Its step in
 * the history, the focus, what is inert below it, the status icons and the room on the phone's own
 * player screen follow from that, whichever road it leaves by.
 */
import {
  historyKey,
  onceHistoryRests,
  pushEntry,
  stepBack,
  stepsSince,
} from '../../kernel/history/history-steps';
import { onAccountChange } from '../../kernel/page-events';
import { painted } from '../../kernel/painted';
import { probe } from '../../kernel/probe';
import { throwLater } from '../../kernel/throw-later';
import { createOffers } from './offers';
import { openOverPhone } from './phone-screen';
import { takeFocus } from './take-focus';
import { ANSWER_MS, REST_MS, shieldFromTaps, shieldWhatIsBelow, tappedAt } from './tap-shield';

export type LayerKind =
  /** The full player, or videos: offers wait until it has closed. It shows and hides its element itself. */
  | 'stage'
  /** Covers the page up to the top edge. */
  | 'page'
  /** A further step within an open page, which Back undoes. Its element stays as it is. */
  | 'step'
  | 'sheet'
  /** A question or form that the user has asked for. */
  | 'dialog'
  /** A question that comes unasked. It waits for a stage or a demand to close, and for unsent text. */
  | 'offer'
  /** What can't wait and can't be declined. */
  | 'demand';

/** `closed`: by its own button, by Back, or with what lies below. */
export type Leaving = 'closed' | 'chosen' | 'replaced' | 'account';

export interface Layer {
  key: string;
  kind: LayerKind;
  element: HTMLElement;
  /** What gets the focus inside; otherwise the layer itself does. */
  focus?: string;
  /** It belongs to the account, and closes when that changes. */
  ofAccount?: boolean;
  /** Runs once the element is no longer `hidden`. */
  show?(): void;
  /** Runs once, by whichever road it leaves. The element is `hidden` after that, or after the promise. */
  hide?(how: Leaving): unknown;
}

export interface Layers {
  /** One that is open already comes to the top, with its new functions. */
  open(layer: Layer): void;
  /** `closed` takes what lies above with it. False when it wasn't open. */
  close(key: string, how?: Leaving): boolean;
  isOpen(key: string): boolean;
  /** Tells, when asked later, whether it has been open all the time since. */
  watch(key: string): () => boolean;
  /**
   * What opens within `run` takes over the history's entries of what closes there. One that is added
   * without a touch, as after Back, makes the next Back leave the site.
   */
  inPlace(run: () => void): void;
  /** The uppermost, apart from steps. */
  top(): Layer | undefined;
  /** Whether something lies over the full player. */
  coversPlayer(): boolean;
}

/** An entry of the history; the browser's name for it comes once the history rests. */
interface Step {
  at?: string;
}

/** An entry of the stack. Those that outsiders push have no layer. */
export interface Entry {
  key: string;
  leave(how: Leaving): unknown;
  layer?: Layer;
  giveFocusBack?(): void;
  /** Back has opened it, and until then the next Back is meant for what lay there before. */
  restsUntil?: number;
}

declare global {
  interface Window {
    LmrLayers?: Layers;
  }
}

const UNASKED: (LayerKind | undefined)[] = ['offer', 'demand'];
const QUESTIONS: LayerKind[] = ['sheet', 'dialog', 'offer'];

function setShown({ kind, element }: Layer, shown: boolean, isSlidingAway = false): void {
  if (kind === 'stage' || kind === 'step') return;
  // A tap is meant for what comes to light.
  element.inert = isSlidingAway;
  element.hidden = !shown;
  element.setAttribute('aria-hidden', String(!shown));
}

export function createLayerStack() {
  let entries: Entry[] = [];
  /** The history's entries, one for each of ours: which is whose makes no difference. */
  const steps: Step[] = [];
  /** Steps of closed layers that wait for the next ones, while something takes their place. */
  let spare: Step[] | undefined;
  /** The layers that slide away. One that opens again meanwhile stays. */
  const leaving = new WeakMap<HTMLElement, Entry>();
  let pressedAt = -Infinity;

  const top = () => entries.at(-1);
  const find = (key: string) => entries.filter(entry => entry.key === key).at(-1);

  function addStep(key: string): void {
    const left = spare?.shift();
    const step = left ?? {};
    steps.push(step);
    if (left) return;
    pushEntry({ lmrOverlay: key });
    onceHistoryRests(() => {
      step.at = historyKey();
    });
  }

  function coversPlayer(): boolean {
    const stage = entries.map(({ layer }) => layer?.kind).lastIndexOf('stage');
    return stage >= 0 && entries.slice(stage + 1).some(({ layer }) => layer?.kind !== 'step');
  }

  /** What lies below is inert, and under the status icons there may be another colour. */
  function look(): void {
    window.syncLumoraModalLayerInert?.();
    window.LmrStatusBar?.sync();
  }

  async function runCloser(entry: Entry, how: Leaving): Promise<void> {
    const { key, layer, giveFocusBack } = entry;
    probe('overlay-stack.close', { reason: 'closer', stackKey: key, key: `stk-${Date.now()}` });
    if (layer) leaving.set(layer.element, entry);
    let sliding: Promise<unknown> | undefined;
    try {
      const gone = entry.leave(how);
      if (gone instanceof Promise) sliding = gone.catch(throwLater);
    } catch (error) {
      // The layer counts as closed all the same.
      throwLater(error);
    }
    look();
    const isSliding = sliding !== undefined;
    if (layer && leaving.get(layer.element) === entry) setShown(layer, isSliding, isSliding);
    giveFocusBack?.();
    await sliding;
    if (!layer || leaving.get(layer.element) !== entry) return;
    leaving.delete(layer.element);
    if (sliding) {
      setShown(layer, false);
      // What has opened it may have been out of sight until now.
      giveFocusBack?.();
    }
    window.LmrStatusBar?.sync();
    if (!coversPlayer()) window.LumoraNativeApp?.scheduleReleaseNativePlayerSheet?.();
  }

  /** Takes them off, the topmost first. `taken`: so many of their steps are gone already. */
  function remove(gone: Entry[], how: Leaving, taken = 0): void {
    entries = entries.filter(entry => !gone.includes(entry));
    const left = steps.splice(-gone.length).slice(0, gone.length - taken);
    if (spare) spare.unshift(...left);
    else stepBack(left.length);
    for (const entry of gone.reverse()) void runCloser(entry, how);
  }

  function add(entry: Entry): void {
    entries.push(entry);
    addStep(entry.key);
  }

  /** Two presses of Back are one, when the first opens a question: the second doesn't answer it. */
  async function restFromBack(entry: Entry): Promise<void> {
    if (performance.now() - pressedAt > ANSWER_MS || tappedAt() > pressedAt) return;
    entry.restsUntil = Infinity;
    await painted();
    entry.restsUntil = performance.now() + REST_MS;
  }

  function put(layer: Layer): void {
    const { element, kind } = layer;
    const isUnasked = UNASKED.includes(kind);
    const known = find(layer.key);
    if (known) {
      known.layer = layer;
      entries = [...entries.filter(entry => entry !== known), known];
      look();
      // What is asked for again may show another page. What comes unasked comes again and again.
      if (!isUnasked) void shieldFromTaps(false);
      return;
    }
    const before = document.activeElement;
    leaving.delete(element);
    if (kind === 'page') element.classList.add('lmr-bar-layer');
    element.dataset['layer'] = kind;
    const entry: Entry = { key: layer.key, layer, leave: how => entry.layer!.hide?.(how) };
    openOverPhone(layer, () => {
      add(entry);
      setShown(layer, true);
      try {
        layer.show?.();
      } catch (error) {
        // Half open, it would cover the page for good.
        layers.close(layer.key);
        throw error;
      }
      look();
    });
    if (!entries.includes(entry)) return;
    if (QUESTIONS.includes(kind)) void restFromBack(entry);
    if (kind !== 'step') entry.giveFocusBack = takeFocus(element, before, layer.focus);
    void shieldFromTaps(isUnasked);
  }

  const offers = createOffers(
    () => entries.some(({ layer }) => layer?.kind === 'stage' || layer?.kind === 'demand'),
    put,
  );

  const layers: Layers = {
    open: layer => (layer.kind === 'offer' && !find(layer.key) ? offers.add(layer) : put(layer)),
    close(key, how = 'closed') {
      offers.drop(key);
      const entry = find(key);
      if (!entry) return false;
      const above = entries.slice(entries.indexOf(entry) + 1);
      const follow = how === 'closed' ? above.filter(({ layer }) => !UNASKED.includes(layer?.kind)) : [];
      shieldWhatIsBelow();
      remove([entry, ...follow], how);
      return true;
    },
    isOpen: key => find(key) !== undefined,
    watch(key) {
      const entry = find(key);
      return () => entry !== undefined && entries.includes(entry);
    },
    inPlace(run) {
      if (spare) return run();
      const left: Step[] = [];
      spare = left;
      try {
        run();
      } finally {
        spare = undefined;
        stepBack(left.length);
      }
    },
    top: () => entries.filter(({ layer }) => layer && layer.kind !== 'step').at(-1)?.layer,
    coversPlayer,
  };

  onAccountChange(() => {
    for (const { key, layer } of [...entries].reverse()) if (layer?.ofAccount) layers.close(key, 'account');
  });

  return {
    layers,
    top,
    add,
    entries: () => entries,
    /** The history has left the topmost layer's entry behind. */
    isStranded: () => stepsSince(steps.at(-1)?.at ?? '') < 0,
    /** As Back does, unless a script closes it; with `fromPop` its step in the history is gone already. */
    back(fromPop: boolean, isPress = true): boolean {
      const entry = top();
      if (!entry) return false;
      const isEarly = isPress && performance.now() < (entry.restsUntil ?? 0);
      if (isPress) pressedAt = performance.now();
      if (entry.layer?.kind !== 'demand' && !isEarly) remove([entry], 'closed', Number(fromPop));
      else if (fromPop) {
        steps.pop();
        addStep(entry.key);
      }
      return true;
    },
    /** Without its closer. Its step stays behind in the history. */
    forget(entry: Entry): void {
      entry.giveFocusBack?.();
      steps.splice(entries.indexOf(entry), 1);
      entries = entries.filter(other => other !== entry);
      look();
    },
  };
}

export type LayerStack = ReturnType<typeof createLayerStack>;
