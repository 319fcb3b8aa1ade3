import type { ComponentChildren } from 'preact';
import { createIsland, press, publishIsland } from '../island-frame';

/** A row of the settings that stands for the classic button with this id. */
export function settingsRow(id: string, label: ComponentChildren, value?: ComponentChildren) {
  return (
    <button key={id} class="lmr-settings-row" type="button" data-row={id} onClick={press(id)}>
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
  /** The classic button, the row's text, and the id of the cell that shows the state. */
  rows: [button: string, label: string, cell: string][];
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
  const state = window.View!.record({ label: '' });
  const island = createIsland({
    id: name.toLowerCase(),
    classic: `#${classic}`,
    onOpen() {
      state.label = document.getElementById(stateCell)?.textContent ?? '';
      return undefined;
    },
    draw: () => (
      <div class={isInCard ? undefined : 'lmr-settings-card'}>
        {rows.map(([button, label, cell]) =>
          settingsRow(button, label, <span id={cell}>{state.label}</span>),
        )}
      </div>
    ),
  });
  publishIsland(name, island, {
    setState(label: string): boolean {
      state.label = label;
      return island.active();
    },
  });
}
