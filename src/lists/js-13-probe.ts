/*
 * Hands runList the probes and checks for pages, expansion, key places and the web player, in that
 * order.
 */
import { runList } from '../kernel/run-list';
import { installKeyPlaces } from '../native-player/accept/key-places';
import { installExpandProbe, installPageProbes } from '../native-player/accept/page-probes';
import { installWebPlayerCheck } from '../native-player/accept/web-player';

runList([installPageProbes, installExpandProbe, installKeyPlaces, installWebPlayerCheck]);
