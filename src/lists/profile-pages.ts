/*
 * Hands the profile pages' installer to runList as a list of one.
 */
import { runList } from '../kernel/run-list';
import { installProfilePages } from '../profile/profile-pages';

runList([installProfilePages]);
