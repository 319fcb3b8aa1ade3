import type { ComponentChildren } from 'preact';
import { allowOnly, follow, press, textIn } from '../bridging';
import { createIsland, publishIsland } from '../island-frame';

/** A row of the settings that stands for the classic button with this id. */
export function settingsRow(
  id: string,
  onClick: () => unknown,
  label: ComponentChildren,
  value?: ComponentChildren,
) {
  return (
    <button key={id} class="lmr-settings-row" type="button" data-row={id} onClick={onClick}>
      {label}
      <span class="lmr-settings-row-value">
        {value}
        <span class="lmr-settings-chevron" aria-hidden="true">
          ›
        </span>
      </span>
    </button>
  );
}

interface Card {
  name: string;
  classic: string;
  /** Its place lies in a classic card, beside rows that stay. */
  isInCard?: boolean;
  /** The classic button, the action that presses it, the row's text, and the id of the cell that shows the state. */
  rows: [button: string, action: string, label: string, cell: string][];
  /** The classic cell, for the state until the first is pushed. */
  stateCell: string;
}

declare global {
  interface Window {
    LmrViewPrivacyBridge?: { setState(label: string): boolean };
    LmrViewNotifyBridge?: { setState(label: string): boolean };
  }
}

/** A card whose rows all show one state, which the classic code pushes in. */
export function installCard({ name, classic, isInCard, rows, stateCell }: Card): void {
  const state = window.View!.record({ label: '', isShown: true });
  const invoke = allowOnly(Object.fromEntries(rows.map(([button, action]) => [action, press(button)])));
  const island = createIsland({
    id: name.toLowerCase(),
    classic: `#${classic}`,
    onOpen() {
      state.label = textIn(stateCell);
      return follow(`#${classic}`, () => {
        state.isShown = !document.getElementById(classic)?.hidden;
      });
    },
    draw: () => (
      <div class={isInCard ? undefined : 'lmr-settings-card'} hidden={!state.isShown}>
        {rows.map(([button, action, label, cell]) =>
          settingsRow(button, () => invoke(action), label, <span id={cell}>{state.label}</span>),
        )}
      </div>
    ),
  });
  publishIsland(name, island, {
    invoke,
    snapshot: () => ({ label: state.label }),
    setState(label: string): boolean {
      state.label = label;
      return island.active();
    },
  });
}
