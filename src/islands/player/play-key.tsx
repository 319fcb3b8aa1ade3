/** The round key of the full player. Its picture, and what reading along does to it, follow the classic key. */
import { allowOnly, follow, press } from '../bridging';
import { createIsland, publishIsland } from '../island-frame';

const KEY = 'full-btn-play';

export function installPlayKey(): void {
  // The classic key must be in the page by now: `read` runs at once below and would throw on null.
  const key = document.getElementById(KEY) as HTMLButtonElement;
  // Copies what the classic key shows at this moment. A missing picture gives undefined, which
  // leaves the `src` off.
  const read = () => ({
    classes: key.className,
    style: key.style.cssText,
    disabled: key.disabled,
    icon: key.querySelector('img')?.getAttribute('src') ?? undefined,
  });
  const state = window.View!.record({ label: '播放', ...read() });
  const invoke = allowOnly({ togglePlay: press(KEY) });

  const island = createIsland({
    id: 'player',
    classic: `#${KEY}`,
    // Each reading replaces the four copied fields and leaves `label` alone, since that one comes
    // from `setPlayLabel`.
    onOpen: () => follow(`#${KEY}`, () => Object.assign(state, read())),
    draw: () => (
      <button
        class={state.classes}
        style={state.style}
        type="button"
        data-row={KEY}
        aria-label={state.label}
        disabled={state.disabled}
        onClick={() => invoke('togglePlay')}
      >
        <img src={state.icon} alt="" />
      </button>
    ),
  });

  publishIsland('Player', island, {
    invoke,
    snapshot: () => ({ playLabel: state.label }),
    // The label is kept even while the island is off; the answer tells whether it is on. An empty
    // label becomes "播放".
    setPlayLabel(label: string): boolean {
      state.label = label || '播放';
      return island.active();
    },
  });
}
