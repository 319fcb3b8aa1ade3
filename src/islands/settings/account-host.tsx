/** 账号与安全. The classic code goes on writing into its own card, and the values are copied from there. */
import { allowOnly, follow, press } from '../bridging';
import { createIsland, publishIsland } from '../island-frame';
import { rowOf } from './settings-actions';
import { settingsRow } from './settings-row';

const CARD = '#account-legacy-card';
const AVATAR_ROW = 'change-avatar-link';
/** Within a row, unless it shows none. */
const VALUE = '.lmr-settings-row-value > span:not(.lmr-avatar, .lmr-settings-chevron)';

/**
 * Looks at the element's own `hidden` only; one inside a hidden parent is still found.
 */
const shown = (id: string) => document.querySelector(`#${id}:not([hidden])`);

/**
 * Takes the card's direct children that aren't hidden, in their order, so a row the classic code
 * hides is missing from the next reading. A row without a value has no text.
 */
const read = () => ({
  rows: [...document.querySelectorAll(`${CARD} > :not([hidden])`)].map(row => ({
    ...rowOf(row),
    text: row.querySelector(VALUE)?.textContent,
  })),
  avatar: shown('account-avatar-preview')?.getAttribute('src') ?? '',
  avatarText: shown('account-avatar-fallback')?.textContent ?? '',
});

/**
 * Read once on loading, so there is something to draw before the first change is reported.
 */
const state = window.View!.record(read());
const invoke = allowOnly({ row: (id: string) => press(id)() });

/**
 * The picture wins over the text. With neither, the empty text comes back and no empty circle is
 * drawn.
 */
function avatar() {
  if (state.avatar) return <img class="lmr-avatar lmr-picture" src={state.avatar} alt="" />;
  return state.avatarText && <span class="lmr-avatar">{state.avatarText}</span>;
}

const island = createIsland({
  id: 'account',
  classic: CARD,
  // Reads the whole card again instead of tracking which value changed.
  onOpen: () => follow(CARD, () => Object.assign(state, read())),
  draw: () => (
    <div class="lmr-settings-card">
      {state.rows.map(({ id, label, text }) =>
        settingsRow(
          id,
          () => invoke('row', id),
          label,
          id === AVATAR_ROW ? avatar() : text && <span class="lmr-cut">{text}</span>,
        ),
      )}
    </div>
  ),
});

publishIsland('Account', island, {
  invoke,
  // Rows are read even while the island is off, so the count is put to 0 then.
  snapshot: () => ({ active: island.active(), count: island.active() ? state.rows.length : 0 }),
});
