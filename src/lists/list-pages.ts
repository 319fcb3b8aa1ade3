/*
 * Starts the list pages by calling their installer once at load.
 */
import { installListPages } from '../sync/list-pages';

installListPages();
