/*
 * Hands runList the paint repush, then the native player's screen.
 */
import { runList } from '../kernel/run-list';
import { installPaintRepush } from '../native-player/lyrics/paint-repush';
import { installNativePlayer } from '../native-player/screen/attach';

runList([installPaintRepush, installNativePlayer]);
