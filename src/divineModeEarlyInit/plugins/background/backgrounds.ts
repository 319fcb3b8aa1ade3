import type { PluginClasses } from '../../plugin-table';

/** The backgrounds of the player, under their class names in `PLUGIN_TABLE`. */
export const BACKGROUND_PLUGINS: PluginClasses = {};
