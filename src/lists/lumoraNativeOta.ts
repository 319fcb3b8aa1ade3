/*
 * Hands the update engine's installer to runList as a list of one.
 */
import { runList } from '../kernel/run-list';
import { installUpdateEngine } from '../updates/engine/update-engine';

runList([installUpdateEngine]);
