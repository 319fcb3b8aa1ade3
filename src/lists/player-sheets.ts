/*
 * Hands runList the catalog index, then the player sheets.
 */
import { runList } from '../kernel/run-list';
import { installCatalogIndex } from '../player-shell/mini/catalog-index';
import { installPlayerSheets } from '../player-shell/sheets/player-sheets';

runList([installCatalogIndex, installPlayerSheets]);
