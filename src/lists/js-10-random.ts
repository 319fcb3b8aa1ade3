/*
 * Hands runList the installers of the random page: play slots, standby player and early skip ahead
 * of the page itself, then its tags, counts, likes and warming.
 */
import { lateRoom } from '../kernel/late-room';
import { runList } from '../kernel/run-list';
import { installActCounts } from '../random/act-count';
import { installEarlySkip } from '../random/early-skip';
import { installHomeWarm } from '../random/home-warm';
import { installLikeButton } from '../random/like-button';
import { installRandomPage } from '../random/page-facade';
import { installPlaySlots } from '../random/play-slots';
import { installStandby } from '../random/standby-player';
import { installTagPicker } from '../random/tag-picker';
import { installWebPage } from '../random/web-page';

// The last entry names the random-checks script to lateRoom without a selector. The loader it
// returns is dropped by void, so nothing here calls it.
runList([
  installPlaySlots,
  installStandby,
  installEarlySkip,
  installRandomPage,
  installWebPage,
  installTagPicker,
  installActCounts,
  installLikeButton,
  installHomeWarm,
  () => void lateRoom('random-checks'),
]);
