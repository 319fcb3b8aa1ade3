/** What the picker of the player's looks checks of itself. */
import type { SelfCheck } from '../../kernel/self-check';
import { isSheetHidden, LOOKS, type PlayerVisualMode } from './mode-spec';

const LEAST_PX = 8;
/**
 * Looks without a shelf have no card, so they aren't expected in the list.
 */
const EXPECTED_MODES = LOOKS.filter(({ shelf }) => shelf).map(({ id }) => id);
const EXPECTED_LABELS = { wave: '水墨丹青', cloud: '云雾升腾' };
const BLOCKS = 3;
const OUTLINES: Record<string, string> = { 'rgb(0, 0, 0)': 'black', 'rgb(255, 255, 255)': 'white' };

interface Picker {
  sheet: HTMLElement;
  key: HTMLElement;
  modes: PlayerVisualMode[];
}

const listed = (modes: PlayerVisualMode[]) => ({
  count: modes.length,
  ids: modes.map(({ id }) => id).join(),
});

export const PICKER_CHECKS: SelfCheck<Picker>[] = [
  {
    probe: 'mode-sheet.list',
    // A find gives false when all is well, and otherwise the details to report. Here one listed
    // mode that should be hidden is enough.
    find: ({ modes }) =>
      modes.some(({ id }) => isSheetHidden(id)) && { reason: 'web-listed-minimal', ...listed(modes) },
  },
  {
    probe: 'mode-sheet.list',
    key: 'list',
    find({ modes }) {
      // Hidden looks are left out first, otherwise their rightful absence would be reported as
      // missing.
      const missing = EXPECTED_MODES.filter(id => !isSheetHidden(id) && !modes.some(mode => mode.id === id));
      return missing.length > 0 && { reason: 'missing', ...listed(modes), missing: missing.join() };
    },
  },
  ...Object.entries(EXPECTED_LABELS).map(([id, expected]) => ({
    probe: 'mode-sheet.list',
    find({ modes }: Picker) {
      // A mode that isn't listed falls back to the expected label and passes, as its absence is
      // the business of the check above.
      const label = modes.find(mode => mode.id === id)?.label ?? expected;
      return label !== expected && { reason: `${id}-label`, label };
    },
  })),
  {
    probe: 'mode-sheet.list',
    key: 'one-page',
    find({ sheet }) {
      const n = sheet.querySelectorAll('[data-mode-block]').length;
      return n !== BLOCKS && { reason: 'one-page-missing', n };
    },
  },
  {
    probe: 'mode-sheet.hit',
    find: ({ sheet }) => getComputedStyle(sheet).pointerEvents === 'none' && { reason: 'pe-none' },
  },
  {
    probe: 'mode-fab.icon',
    find({ key }) {
      // Without an icon the class is an empty string, which is reported as well.
      const cls = key.querySelector('.lmr-i')?.className ?? '';
      return !cls.includes('lmr-i-palette') && { reason: 'not-palette', cls: cls.slice(0, 48), key: 'icon' };
    },
  },
  {
    probe: 'mode-fab.icon',
    find({ key }) {
      const icon = key.querySelector('.lmr-i');
      // The check before this one already reports a missing icon, so it isn't told twice.
      if (!icon) return false;
      const want = key.closest('.is-bg-color, .is-bg-image') ? 'black' : 'white';
      // A colour other than pure black or white becomes an empty string, which matches neither
      // wish and is reported.
      const got = OUTLINES[getComputedStyle(icon).webkitTextStrokeColor] ?? '';
      return got !== want && { reason: 'stroke', want, got };
    },
  },
];

export const PREVIEW_CHECKS: SelfCheck<{ page: HTMLElement; id: string }>[] = [
  {
    probe: 'player-skin.preview',
    key: 'preview-miss',
    find({ page, id }) {
      const { pointerEvents: pvPe, visibility: pvVis } = getComputedStyle(page);
      const { offsetWidth: pvW, offsetHeight: pvH } = page;
      // The smaller side decides: a page of 300 by 5 pixels counts as dead, since 5 is below 8,
      // however wide it is.
      const isDead = pvPe === 'none' || pvVis === 'hidden' || Math.min(pvW, pvH) < LEAST_PX;
      return isDead && { reason: 'ui-miss', id, pvHid: 0, pvPe, pvVis, pvW, pvH };
    },
  },
];
