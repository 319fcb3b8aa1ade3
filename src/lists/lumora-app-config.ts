/*
 * Hands the app configuration's installer to runList as a list of one.
 */
import { installAppConfig } from '../kernel/app-config';
import { runList } from '../kernel/run-list';

runList([installAppConfig]);
