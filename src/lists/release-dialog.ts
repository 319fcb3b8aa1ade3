/*
 * Hands runList the release progress first, then the release dialog.
 */
import { runList } from '../kernel/run-list';
import { installReleaseDialog } from '../updates/settings/release-dialog';
import { installReleaseProgress } from '../updates/settings/release-progress';

runList([installReleaseProgress, installReleaseDialog]);
