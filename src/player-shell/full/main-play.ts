/** The round key in the middle. It plays and pauses, and means what a reader needs next. */
import { paintIcon } from '../../kernel/paint-icon';
import { flag, probe } from '../../kernel/probe';
import { pushToIsland } from './island-pushes';
import { setPlayGain } from './page-gates';
import type { PageParts, PageState } from './page-state';

export interface MainPlay {
  paintMainPlayBtn(): void;
  toggleWorkPlay(): void;
  /** A sentence back or on. */
  seekLyric(delta: number): void;
  setPlayGain(gain: number): void;
}

export function createMainPlay(state: PageState, parts: PageParts): MainPlay {
  const { core, els, images } = state;

  // Last key sent to the log. Painting happens far more often than the glyph changes, so the probe
  // fires only when the key differs; starting empty makes the first paint report too.
  let toldGlyph = '';

  const playsOwnReading = () => core.getPlaybackSource() === 'myRead';

  function paintMainPlayBtn(): void {
    const { playing } = core.getState();
    // While an own reading plays, playing is true but workOn is false: the middle key offers 播放,
    // because pressing it goes back to the work, while the corner key shows 播放 or 暂停 by playing
    // alone.
    const workOn = playing && !playsOwnReading();
    const recording = parts.follow.isRecording();

    const said = showOn(els.btnPlay, workOn);
    // The corner key also pauses an own reading.
    showOn(els.miniPlay, playing);
    pushToIsland('player', ({ setPlayLabel }) => setPlayLabel?.(said));

    const glyph = { rec: flag(recording), follow: flag(parts.follow.isOn()), playing: flag(workOn) };
    // Recording wins over everything: with follow mode on and the work playing the key is
    // 'follow-pause', and once a recording runs it is 'rec'.
    const key = recording ? 'rec' : `${glyph.follow ? 'follow-' : ''}${workOn ? 'pause' : 'play'}`;
    if (key !== toldGlyph) probe('follow-read.glyph', { reason: 'ok', ...glyph, key });
    toldGlyph = key;
  }

  // Returns the spoken label so that the island can be told the same words. During a recording the
  // image and its alt stay as they were, and only the classes and the aria-label change.
  function showOn(key: HTMLElement, playing: boolean): string {
    const recording = parts.follow.isRecording();
    key.classList.toggle('is-rec-dot', recording);
    key.classList.toggle('is-follow-mode', parts.follow.isOn());
    const label = playing ? '暂停' : '播放';
    if (!recording) {
      const icon = key.querySelector('img')!;
      paintIcon(icon, images[playing ? 'pauseFull' : 'playFull']);
      icon.alt = label;
    }
    const said = recording ? '录音中' : label;
    key.setAttribute('aria-label', said);
    return said;
  }

  async function backToWork(): Promise<void> {
    // A rejected switch is turned into false, so the key is still repainted and follow mode still
    // synced from whatever state the core is in.
    await core.setPlaybackSource('work').catch(() => false);
    paintMainPlayBtn();
    parts.follow.sync();
    probe('follow-read.work-play', { reason: 'ok', src: 'work', key: 'main' });
  }

  return {
    paintMainPlayBtn,
    // Follow mode is asked first and may use up the press. Only then does an own reading give way
    // to the work, and only without one does the core toggle.
    toggleWorkPlay() {
      if (parts.follow.pressPlay()) return;
      if (playsOwnReading()) void backToWork();
      else core.toggle();
    },
    seekLyric(delta) {
      const start = state.lyrics.seekLine(delta);
      // Compared with null, not tested for truth, so a line that starts at 0 can still be reached.
      if (start !== null) core.seek(start);
    },
    setPlayGain: gain => setPlayGain(core, gain),
  };
}
