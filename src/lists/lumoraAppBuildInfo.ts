/*
 * Hands the build information's installer to runList as a list of one.
 */
import { runList } from '../kernel/run-list';
import { installBuildInfo } from '../updates/settings/version-line';

runList([installBuildInfo]);
