/*
 * Installs the shared work list for the history, which has no removal.
 */
import { installWorkList } from './work-list';

installWorkList('History');
