/** The round key in the middle. It plays and pauses, and records whoever reads along. */
import { paintIcon } from '../../kernel/paint-icon';
import { probe } from '../../kernel/probe';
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
  let glyphShown = '';

  const reader = () => state.followRead;
  const playsOwnReading = () => core.getPlaybackSource() === 'myRead';

  function paintMainPlayBtn(): void {
    const { playing } = core.getState();
    const workOn = playing && !playsOwnReading() && !state.myReadArm;
    const followOn = Boolean(reader()?.isOn()) || state.readAloudOn;
    const readersTurn = state.pendingRec && reader()?.isOn() && reader()?.isPausing();
    const recording = state.readAloudOn || Boolean(readersTurn);
    const label = workOn ? '暂停' : '播放';

    els.btnPlay.classList.toggle('is-rec-dot', recording);
    for (const key of [els.btnPlay, els.miniPlay]) key.classList.toggle('is-follow-mode', followOn);
    if (!recording) showIcon(els.btnPlay, workOn, label);
    showIcon(els.miniPlay, playing, playing ? '暂停' : '播放');
    const said = recording ? '录音中' : label;
    els.btnPlay.setAttribute('aria-label', said);
    pushToIsland('player', ({ setPlayLabel }) => setPlayLabel?.(said));
    parts.follow.lockMainPlayForMyRead();

    const glyph = recording ? 'rec' : `${followOn ? 'follow-' : ''}${workOn ? 'pause' : 'play'}`;
    if (glyph === glyphShown) return;
    glyphShown = glyph;
    const facts = { rec: Number(recording), follow: Number(followOn), playing: Number(workOn) };
    probe('follow-read.glyph', { reason: 'ok', ...facts, key: glyph });
  }

  function showIcon(key: HTMLElement, playing: boolean, label: string): void {
    const icon = key.querySelector('img')!;
    paintIcon(icon, images[playing ? 'pauseFull' : 'playFull']);
    icon.alt = label;
  }

  async function backToWork(): Promise<void> {
    await core.setPlaybackSource('work').catch(() => false);
    parts.follow.lockMainPlayForMyRead();
    paintMainPlayBtn();
    parts.follow.syncMyReadFab();
    probe('follow-read.work-play', { reason: 'ok', src: 'work', key: 'main' });
  }

  return {
    paintMainPlayBtn,
    toggleWorkPlay() {
      if (state.readAloudOn) {
        if (state.readAloudRec) parts.follow.stopReadAloudRec(true);
        else parts.follow.startReadAloudRec();
        return;
      }
      if (reader()?.isOn() && !core.getState().playing) {
        // The pass begins anew
        reader()!.resetPass();
        core.seek(0);
      }
      if (playsOwnReading()) void backToWork();
      else core.toggle();
    },
    seekLyric(delta) {
      const start = state.lyrics.seekLine(delta);
      if (start !== null) core.seek(start);
    },
    setPlayGain: gain => setPlayGain(core, gain),
  };
}
