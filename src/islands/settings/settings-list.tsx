/** How the main list of the settings is drawn, from whatever bridge it is given. */
import { html, toElement } from '../../kernel/html';
import { createDialog } from '../../updates/dialog';
import { allowOnly } from '../bridging';
import { AUTO_APK, type Row, type SettingsMainBridge, shownCards, UPDATE } from './settings-actions';
import { settingsRow } from './settings-row';

/**
 * The answer to `checkUpdate`. Only `hasUpdate` decides whether a prompt appears; a missing size
 * or missing notes get placeholder text.
 */
interface UpdateOffer {
  hasUpdate?: boolean;
  size?: string;
  notes?: string;
}

const PROMPT = 'settings-main-prompt';

/** For looking at the list with no app behind it. */
const PREVIEW: SettingsMainBridge = {
  snapshot: () => ({ revision: '', cards: shownCards() }),
  invoke: allowOnly({
    checkUpdate: () => ({ hasUpdate: true, size: '2.4 MB', notes: '占位：修复已知问题，优化更新提示。' }),
    applyUpdate: () => ({ started: false, reason: 'sandbox' }),
  }),
};

/**
 * Removes a prompt that is still in the page before it builds the next, so pressing the row twice
 * leaves one dialog. The default texts stand in for undefined only: an empty string is shown as it
 * is.
 */
function offerUpdate(offer: UpdateOffer, apply: () => unknown): void {
  const { size = '大小待定', notes = '占位：这里显示更新说明。' } = offer;
  document.getElementById(PROMPT)?.remove();
  const dialog = createDialog({
    id: PROMPT,
    title: '发现新版本',
    text: `新版本大小 ${size}`,
    kind: 'dialog',
    buttons: html`<button class="btn-ghost" type="button">稍后</button><button class="btn-primary" type="button">立即更新</button>`,
    // `ask` gives undefined only when the bridge threw, so a refusal leaves the dialog open for
    // another try. Any answer closes it, even the preview's `{ started: false }`.
    onAgree: () => apply() !== undefined && dialog.close(),
  });
  dialog.layer.querySelector('p')!.after(toElement(html`<p>${notes}</p>`));
  dialog.open();
}

/** Answers the drawing. */
export function createSettingsList(bridge = PREVIEW) {
  // The whole snapshot sits in one field. A redraw needs a new snapshot assigned to `shown`;
  // changing something inside the old one draws nothing.
  const state = window.View!.record({ shown: bridge.snapshot() });
  bridge.subscribe?.('change', () => {
    state.shown = bridge.snapshot();
  });

  /** Nothing when the bridge refuses. */
  function ask(name: string): unknown {
    try {
      // An action that returns nothing becomes null here, which keeps undefined free to mean a
      // refusal.
      return bridge.invoke(name) ?? null;
    } catch (error) {
      return void console.warn('[island]', error);
    }
  }

  function check(): void {
    const answer = ask('checkUpdate') as UpdateOffer | true | undefined;
    // A bare `true` counts as an offer without details, so the prompt then shows both placeholder
    // texts.
    const offer = answer === true ? { hasUpdate: true } : answer;
    if (offer?.hasUpdate) offerUpdate(offer, () => ask('applyUpdate'));
  }

  const version = () => (
    <>
      <span class="settings-main-rev lmr-cut">{state.shown.revision}</span>
      {state.shown.dots?.map(dot => (
        <span key={dot} class={dot} />
      ))}
    </>
  );

  function row({ id, label, icon }: Row) {
    // The update row goes through `check` because its answer has to be read. The others pass their
    // label, not their id, as the action name.
    const onClick = id === UPDATE ? check : () => ask(label);
    const control = { type: 'button', 'data-row': id, onClick } as const;
    if (!icon) {
      return (
        <button key={id} class="lmr-settings-row lmr-settings-row--center" {...control}>
          {label}
        </button>
      );
    }
    const head = [<i key="icon" class={icon} aria-hidden="true" />, label];
    // The switch row is built apart, as a div, because its button is the switch alone and buttons
    // can't be nested.
    if (id !== AUTO_APK) return settingsRow(id, onClick, head, id === UPDATE && version());
    return (
      <div key={id} class="lmr-settings-row settings-main-apk">
        {head}
        <span class="lmr-settings-row-value">
          <button
            class="lmr-switch"
            role="switch"
            aria-checked={state.shown.autoApk === true}
            aria-label={label}
            {...control}
          />
        </span>
      </div>
    );
  }

  // State is read inside this function, which is what makes a new snapshot redraw the list. A card
  // without rows stays in place but hidden, so the index keys of the others hold.
  return () =>
    state.shown.cards.map((rows, index) => (
      <div key={index} class="lmr-settings-card" hidden={!rows.length}>
        {rows.map(row)}
      </div>
    ));
}
