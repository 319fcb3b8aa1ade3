import { probe } from '../../kernel/probe';
import { idOf, type WorkTrack } from '../../kernel/work';
import { cuePack } from '../lyrics/cue-layers';
import type { Report } from '../screen/screen-reads';
import { pushNativePlayerUi } from '../screen/track-push';

/** The screen holds no lyrics for a work that has some: they go out again, if it is on that work. */
export function emptyPush(report: Report, track: WorkTrack): void {
  const layers = cuePack(report, track);
  const ids = { jsTid: idOf(track), engTid: report.text('trackId') };
  const isLost = !layers.jsEmpty && layers.natEmpty;
  const isBlank = layers.paintEmpty && !(layers.jsEmpty && layers.natEmpty);
  if (isLost && ids.jsTid === ids.engTid) void pushNativePlayerUi(track, { forceRepush: true });
  probe('native-lyrics.open', {
    reason: isLost && !ids.engTid ? 'defer' : !isLost && isBlank ? 'paint-empty' : 'native-empty',
    key: 'cloud-lyrics',
    persist: true,
    ...report.numbers('lyricsCount lyricNone scrollVis'),
    ...report.numbers('activeCue', -1),
    packN: layers.boxN,
    showing: 1,
    overlayUi: 1,
    ...ids,
    ...layers,
  });
}
