/*
 * Starts the discover pages by calling their installer once at load.
 */
import { installDiscoverPages } from '../discover/discover-pages';

installDiscoverPages();
