/** What all islands share: the switch, one opening at a time, and the swap with the classic nodes. */
import type { ComponentChild } from 'preact';
import { probe } from '../kernel/probe';
import { messageOf } from '../kernel/request/message-of';
import { readText } from '../kernel/storage/storage';
import type { ViewApp } from './view-runtime';

interface IslandPlan {
  /** Its switch is "lmr-view-" and this. */
  id: string;
  optIn?: boolean;
  /** Where it draws; otherwise the element `<id>-view-host`. */
  place?(): HTMLElement | null;
  /** The id of a page that it comes and goes with, whoever closes that. */
  page?: string;
  /** With one, its failures go into the probe log. */
  probeKey?: string;
  /** It draws into an element of the classic page, which shows with or without it. */
  staysVisible?: boolean;
  /** Selects the classic nodes that it stands for. They stay in the page and keep working. */
  classic?: string;
  draw(): ComponentChild;
  /** Before the first drawing. The answer runs when it closes. */
  onOpen?(): (() => void) | undefined;
  /** It has come or gone: for owners that paint only the one that shows. */
  onSwap?(): void;
}

interface IslandHandle {
  /** True while it stands. Never rejects. */
  open(): Promise<boolean>;
  close(): void;
  active(): boolean;
  /** Its switch, as it is in effect. */
  flag(): string;
}

/** A mark of its own, so that the classic code can go on showing and hiding the node. */
const COVERED = 'data-lmr-legacy-hidden';

export function createIsland(plan: IslandPlan): IslandHandle {
  const { id, optIn, place, page, probeKey, staysVisible, classic, draw, onOpen, onSwap } = plan;
  const key = `lmr-view-${id}`;
  let standing: { host: HTMLElement; app?: ViewApp; end?(): void } | null = null;
  /** One that has failed stays classic until the next start. */
  let hasFailed = false;
  const pageEl = page ? document.getElementById(page) : null;
  if (pageEl)
    new MutationObserver(() => pageEl.hidden && close()).observe(pageEl, { attributeFilter: ['hidden'] });

  function swap(host: HTMLElement, isOn: boolean): void {
    if (!staysVisible) host.hidden = !isOn;
    if (!classic) return;
    for (const node of document.querySelectorAll(classic)) node.toggleAttribute(COVERED, isOn);
  }

  function close(): void {
    if (!standing) return;
    const { host, app, end } = standing;
    const focused = host.querySelector<HTMLElement>(':focus')?.dataset['row'];
    standing = null;
    swap(host, false);
    app?.unmount();
    end?.();
    onSwap?.();
    if (focused) document.getElementById(focused)?.focus({ preventScroll: true });
  }

  function giveUp(error: unknown): null {
    hasFailed = true;
    const reason = messageOf(error) || 'mount';
    console.warn('[island]', `${id} → ${reason}`);
    if (probeKey) probe(`${id}.view-island`, { reason, key: probeKey });
    queueMicrotask(close);
    return null;
  }

  function drawOrGiveUp(): ComponentChild {
    try {
      return draw();
    } catch (error) {
      return giveUp(error);
    }
  }

  function mount(): void {
    const host = place ? place() : document.getElementById(`${id}-view-host`);
    if (!host || pageEl?.hidden || standing) return;
    const focused = document.activeElement?.id;
    standing = { host };
    try {
      standing.end = onOpen?.();
      standing.app = window.View!.app(host, drawOrGiveUp);
    } catch (error) {
      giveUp(error);
    }
    if (hasFailed) return;
    swap(host, true);
    onSwap?.();
    window.View!.lmrWatchBlank?.(host, () => standing && giveUp(new Error('painted-empty')));
    if (focused) host.querySelector<HTMLElement>(`[data-row="${focused}"]`)?.focus({ preventScroll: true });
  }

  return {
    async open() {
      if (!standing && !hasFailed)
        await window.LmrIslandHost?.run({ id, key, defaultOn: !optIn, scripts: [], mount });
      return standing !== null && !hasFailed;
    },
    close,
    active: () => standing !== null,
    flag: () => readText(key) || (optIn ? 'legacy' : 'island'),
  };
}

/** "Notify" gives `LmrViewNotifyHost` and `LmrViewNotifyBridge`. */
export function publishIsland(name: string, host: IslandHandle, bridge: object = {}): void {
  Object.assign(window, {
    [`LmrView${name}Host`]: host,
    [`LmrView${name}Bridge`]: { active: host.active, ...bridge },
  });
}
