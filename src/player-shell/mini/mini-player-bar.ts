/*
 * Paints the mini player from the events of the player core and turns taps on it into commands. A
 * trackchange passes through show, which sets the text, cover, visibility and loading mark and
 * lets the playlist sheet follow; playstate and error repaint only the button and the disc. The
 * track on show and the sleep clock are kept in the closure, and the line under the title is built
 * from both. A tap on the title leaves its facts on the window before the full player is asked to
 * open.
 */
import { neededElement } from '../../kernel/element';
import { declareIsland, feedIsland } from '../../kernel/open-island';
import { onAccountChange } from '../../kernel/page-events';
import { paintIcon } from '../../kernel/paint-icon';
import { probe } from '../../kernel/probe';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import type { WorkTrack } from '../../kernel/work';
import { randomOwnsPlayer } from '../core/current-core';
import type { PlayerCore } from '../core/player-core';
import type { PlayerShellHost } from '../player-shell';
import { lateSheet, onceSheets } from '../sheets/late-sheets';
import { coverPainter } from './mini-cover';
import { leaveOwnLists } from './own-lists';
import { describeTap } from './tap-report';

/** The bar at the foot of every page, and the playlist sheet that rises from it. */
export interface MiniBar {
  /** Shows what the player holds at this moment. */
  syncNow(): void;
  /** Callers say whether there is a track. The bar stays away all the same while another player has the screen. */
  setVisible(visible: boolean): void;
  openQueue(): void;
  closeQueue(skipAnimation?: boolean): void;
}

interface MiniBarOptions extends Pick<PlayerShellHost, 'onPlayQueue'> {
  core: PlayerCore;
  onExpand(): void;
  images: Record<string, string>;
  sleepTimer: { onChange(listener: (state: { active: boolean; clock: string }) => void): void } | null;
}

declare global {
  interface Window {
    LmrMiniPlayerBar?: { create(options: MiniBarOptions): MiniBar };
    /** The tap on the mini player that is to open the full one. */
    __lmrMiniExpandPending?: ProbeExtra | null;
    LmrViewMiniBridge?: { setPair?(title: string, meta: string): void };
  }
}

const ISLAND = { key: 'lmr-view-mini', script: 'player-host', host: 'LmrViewMiniHost' };
/**
 * These labels also serve as state: the click handler compares the button's aria-label with
 * PLAYING to choose between pause and toggle.
 */
const PLAYING = '暂停';
const SILENT = '播放';

/** Whether the full player or random listening has the screen. */
function isHeld(): boolean {
  const { classList } = document.body;
  const otherPlayer = classList.contains('lmr-full-player-open') || classList.contains('lmr-mode-random');
  // The force flag beats both other reasons: with it set to 1 and the full player open, the result
  // is false and the bar may show.
  return !window.__lmrForceMiniBar && (Boolean(window.__lmrHoldMiniBar) || otherPlayer);
}

function isOfRandomListening(track: WorkTrack | null): boolean {
  return track?._lmrSlotOwner === 'random' || randomOwnsPlayer();
}

/**
 * The listeners added here are not taken off again, so make one bar for a page. With two, a single
 * click on a silent button would toggle in the first handler and pause in the second, which
 * already reads the new label.
 */
export function createMiniBar(options: MiniBarOptions): MiniBar {
  const { core, images, sleepTimer, onExpand, onPlayQueue } = options;
  const bar = neededElement('mini-player');
  const disc = neededElement('mini-album-art');
  const title = neededElement('mini-title');
  const meta = neededElement('mini-meta');
  const playButton = neededElement('mini-play');
  const playIcon = neededElement<HTMLImageElement>('mini-play-icon');
  const paintCover = coverPainter(disc, images['defaultCover']);
  let shown: WorkTrack | null = null;
  let sleepClock = '';
  // While random listening borrows the player, `shown` still holds the earlier work and wins over
  // the core's track; the core is asked only when nothing is shown.
  const currentTrack = () => shown ?? core.getState().track;
  const sheet = lateSheet(sheets => sheets.createPlaylistSheet({ core, currentTrack, onPlayQueue }));

  function paintMeta(): void {
    const { artist, duration_label, genre_name } = currentTrack() ?? {};
    // Empty parts drop out together with their separator: an artist and a genre without duration
    // or clock give "柳宗元 · 五言绝句".
    meta.textContent = [artist, duration_label, genre_name, sleepClock].filter(Boolean).join(' · ');
  }

  function paintPlaying(playing: boolean): void {
    const label = playing ? PLAYING : SILENT;
    paintIcon(playIcon, images[playing ? 'pause' : 'play'] ?? window.LMR_IMG_PIXEL);
    playIcon.alt = label;
    playButton.setAttribute('aria-label', label);
    disc.style.setProperty('--animation-state', playing ? 'running' : 'paused');
  }

  function show(track: WorkTrack | null): void {
    // Has to come first, since paintMeta and the sheet read the track through currentTrack.
    shown = track;
    if (!track) {
      bar.hidden = true;
      sheet.made()?.close(true);
      window.LmrMiniSyncTrack?.hide();
      return;
    }
    title.textContent = track.title ?? '';
    paintMeta();
    paintCover(track);
    // Looked up at this moment only: a later change of the body's classes moves the bar at the
    // next show or setVisible.
    bar.hidden = isHeld();
    window.LmrMiniSyncTrack?.sync();
    void feedIsland(ISLAND, () => window.LmrViewMiniBridge?.setPair?.(title.textContent, meta.textContent));
    void window.LmrLyricsPanel?.prefetchSplit(track, 'click');
    sheet.made()?.followTrack();
  }

  function expand(event: MouseEvent): void {
    const tap = { ...describeTap(event, core), key: 'expand' };
    const reason = tap.hasTrack ? 'click' : 'no-track';
    probe('mini-bar.expand', { ...tap, reason });
    if (reason !== 'click') return;
    // Set before onExpand, because the hero opening animates only when it finds a pending tap with
    // the reason "click".
    window.__lmrMiniExpandPending = { ...tap, reason };
    onExpand();
  }

  /** Tells of taps that open nothing: beside the title, or on something that covers the bar. */
  function watchTaps(event: MouseEvent): void {
    if (bar.hidden) return;
    const { clientX: x, clientY: y } = event;
    const { left, right, top, bottom } = bar.getBoundingClientRect();
    if (x < left || x > right || y < top || y > bottom) return;
    const tap = describeTap(event, core);
    const reason = tap.topIn ? tap.zone : 'cover';
    // Other zones, such as the title's "info", are left out; a tap whose topmost element isn't in
    // the bar counts as "cover".
    if (['cover', 'art', 'gap'].includes(reason)) probe('mini-bar.hit', { ...tap, reason, key: reason });
  }

  core.on('trackchange', track => {
    if (!isOfRandomListening(track)) show(track);
  });
  for (const event of ['playstate', 'error'] as const) {
    // Reads the player's real state, so an error also takes back a label that the click had
    // painted too early.
    core.on(event, () => paintPlaying(core.getState().playing));
  }
  sleepTimer?.onChange(({ active, clock }) => {
    sleepClock = active ? clock : '';
    paintMeta();
  });

  onAccountChange(change => leaveOwnLists(core, change));
  // It gets its rows ready before anybody opens it.
  onceSheets(() => sheet.use(({ followTrack }) => currentTrack() && followTrack()));

  // Listens in the capture phase, so that a handler further down that stops the event can't hide
  // the tap.
  document.addEventListener('click', watchTaps, true);
  neededElement('mini-track-info').addEventListener('click', expand);
  playButton.addEventListener('click', () => {
    // The button does what it shows; the player's answer comes later.
    if (playButton.getAttribute('aria-label') === PLAYING) return void core.pause();
    // Painted before the toggle, so that a playstate sent during that call has the last word.
    paintPlaying(true);
    core.toggle();
  });
  paintIcon(neededElement('mini-playlist-icon'), images['playlist']);
  paintPlaying(core.getState().playing);

  return {
    syncNow() {
      // Unlike the trackchange listener, this shows the core's track without asking whether random
      // listening owns it.
      const { track, playing } = core.getState();
      show(track);
      paintPlaying(playing);
    },
    setVisible(visible) {
      // Passing true is a request only, as isHeld can still keep the bar hidden; false also shuts
      // a sheet that exists, without its animation.
      bar.hidden = !visible || isHeld();
      if (!visible) sheet.made()?.close(true);
    },
    openQueue: () => sheet.use(({ open }) => open()),
    closeQueue: skipAnimation => sheet.made()?.close(skipAnimation),
  };
}

export function installMiniPlayerBar(): void {
  // Uses the key that show feeds, so the two must stay the same. No element is looked up until
  // create is called.
  declareIsland({ key: ISLAND.key, label: '迷你条标题与播放', file: 'player-mini-view', defaultOn: true });
  window.LmrMiniPlayerBar = { create: createMiniBar };
}
