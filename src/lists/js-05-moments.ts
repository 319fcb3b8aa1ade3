/*
 * Hands the moments installer to runList as a list of one.
 */
import { runList } from '../kernel/run-list';
import { installMoments } from '../personal-home/social-pages-entry';

runList([installMoments]);
