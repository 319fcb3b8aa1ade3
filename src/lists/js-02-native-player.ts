import { runList } from '../kernel/run-list';
import { installContentCache } from '../native-player/lyrics/content-cache';
import { installLyricFill } from '../native-player/lyrics/lyric-fill';
import { installLyricRetry } from '../native-player/lyrics/lyric-retry';
import { installNextLane } from '../native-player/lyrics/next-lane';

runList([installContentCache, installLyricFill, installLyricRetry, installNextLane]);
