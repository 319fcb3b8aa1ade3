/** What lies over the player, by the names of its layers. */
const PLAYER_LAYERS = [
  ...['player-comments', 'player-share', 'player-study', 'player-search', 'player-follow-rec'],
  ...['player-follow-save', 'player-mode-preview', 'player-mode', 'sleep-timer', 'mini-queue'],
  ...['player-doc-zoom', 'player-doc-export', 'study-extras', 'random-pick'],
];

export interface PageSheet {
  open(): void;
  /** Something else takes its place. */
  hideNow(): void;
  /** As the user closes it. */
  close(): void;
}

/** Whatever lies over the player gives way to something else. */
export function clearPlayer(): void {
  for (const key of PLAYER_LAYERS) window.LmrLayers!.close(key, 'replaced');
}

export const closersOf = (name: string): Omit<PageSheet, 'open'> => ({
  hideNow: () => void window.LmrLayers!.close(`player-${name}`, 'replaced'),
  close: () => void window.LmrLayers!.close(`player-${name}`),
});
