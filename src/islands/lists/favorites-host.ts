/*
 * Installs the shared work list for the favourites, whose rows can be removed.
 */
import { installWorkList } from './work-list';

installWorkList('Favorites');
