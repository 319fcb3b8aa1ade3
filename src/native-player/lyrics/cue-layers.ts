import { flag } from '../../kernel/probe';
import type { WorkTrack } from '../../kernel/work';
import { FIRST_CUES, nativePlayerCuesPayload } from '../screen/lyrics-payload';
import { find, type Report, rootHas } from '../screen/screen-reads';

const ACTIVE_LINE = '#panel-player .full-lyrics-body .lyric-line:is(.active, .is-active):not(.translation)';

export const beginning = (text = '') => text.slice(0, 12);

export type CueLayerPack = ReturnType<typeof cuePack>;

/** How the lyrics begin in three places: on the page, in the screen's table, and as painted. */
export function cuePack(state: Report, track: WorkTrack | null) {
  const isCovered = rootHas('lmr-native-player-ui');
  const jsCue0 = beginning(track ? nativePlayerCuesPayload(track, FIRST_CUES).cues[0]?.text : '');
  const natCue0 = beginning(state.text('cue0'));
  const painted = isCovered
    ? state.text('paintCue0')
    : find(ACTIVE_LINE)?.textContent?.replace(/\s+/g, ' ').trim();
  return {
    jsCue0,
    natCue0,
    paintCue0: beginning(painted),
    paintN: state.n('visibleLyrics'),
    boxN: state.n('lyricsCount'),
    jsEmpty: flag(!jsCue0),
    natEmpty: flag(!natCue0),
    // A screen that doesn't tell what it paints isn't taken for blank.
    paintEmpty: flag(!painted && (!isCovered || state.has('paintCue0'))),
  };
}
