/** The style sheet of divine mode. It is fixed text: the body's marks switch its rules on. */
import { DIVINE_MODE } from './constants';
import { putStyle } from './style-element';

/** In the sheet's order. Those for the lists of a hosting page come with the page mode. */
const SECTIONS = [
  'generateCharAnimationsCSS',
  'generateFullscreenStylesCSS',
  'generateNormalStylesCSS',
  'generatePinyinStylesCSS',
  'generateContainerAndUIStylesCSS',
] as const;

declare global {
  interface Window {
    DivineModeStyles?: Partial<Record<(typeof SECTIONS)[number], () => string>> & {
      addDivineModeEarlyStyles?(): void;
    };
  }
}

export const putMainSheet = () =>
  putStyle(
    DIVINE_MODE.STYLE_ID.MAIN,
    SECTIONS.map(name => window.DivineModeStyles?.[name]?.() ?? '').join('\n'),
  );

export function installMainSheet(characters: string, buttons: string): void {
  window.DivineModeStyles = {
    generateCharAnimationsCSS: () => characters,
    generateContainerAndUIStylesCSS: () => buttons,
  };
}
