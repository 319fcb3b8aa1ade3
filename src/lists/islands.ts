/*
 * Installs the view runtime, then the islands, in that order.
 */
import { installIslands } from '../islands/install-islands';
import { installViewRuntime } from '../islands/view-runtime';

installViewRuntime();
installIslands();
