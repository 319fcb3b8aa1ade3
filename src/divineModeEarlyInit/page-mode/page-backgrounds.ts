import type { PluginClasses } from '../plugin-table';

/** The backgrounds that only a hosting page starts, under their class names. */
export const PAGE_BACKGROUNDS: PluginClasses = {};
