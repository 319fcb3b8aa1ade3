/** The player's page as random listening shows it: the record, one line of the text, and fog in the work's colour. */
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { trackArtworkUrl } from '../kernel/work';
import { onceSounding } from '../player-shell/core/once-sounding';
import type { LyricCuePack } from '../player-shell/lyrics-panel/lyric-types';
import type { ModeContext } from '../player-shell/mode/mode-spec';
import { playerCore } from './play-slots';
import { accept, isRandomLive } from './visit';

declare global {
  interface Window {
    LmrRandomWebFog?: { activate(context: ModeContext): unknown; deactivate(): unknown };
  }
}

const CUE_LINE = 'lmr-random-cue';
const COLOURS = ['--lmr-divine-base', '--dominant-color'];
/** The look hangs on the page, not the body, so that it lasts while the page sinks. */
const LOOK = ['is-random', 'is-bg-divine'];

const isNativeScreenOpen = () => Boolean(window.LumoraNativeApp?.isNativePlayerUiOpen());
const inPanel = (selector: string) => neededElement('panel-player').querySelector<HTMLElement>(selector)!;

/**
 * Gives the page and the fog one colour. A work with its own `fog_hex` is asked directly; for
 * others this takes what the extractor found last, so the cover has to be read first for the
 * colour to fit.
 */
export function paintFogHex(): string {
  const { track } = playerCore();
  const colours = window.LmrCoverColorExtractor!;
  const isOwn = track !== null && 'fog_hex' in track;
  const hex = isOwn ? window.LmrFogHex!.paint(track) : colours.lastNaturalHex || colours.lastLightHex;
  // An own colour that comes out empty removes the old one. Without an own colour, an empty result
  // leaves the page as it was.
  if (hex || isOwn) for (const name of COLOURS) document.body.style.setProperty(name, hex || null);
  (window as { __lmrFog2d?: { setCover?(hex: string): void } }).__lmrFog2d?.setCover?.(hex);
  return hex;
}

function createCueLine() {
  let cues: LyricCuePack['cues'] = [];

  function line(): HTMLElement {
    const found = document.getElementById(CUE_LINE);
    if (found) return found;
    const made = toElement(html`<p id="${CUE_LINE}" class="lmr-random-cue" aria-live="polite"></p>`);
    inPanel('.full-player-progress').before(made);
    return made;
  }

  function paintCue(time: number): void {
    // Where cues overlap the last one wins: with 10 to 14 and 13 to 18, the time 13.5 shows the
    // second. A cue without an end counts as ending at 0, so it doesn't show during play.
    const now = cues.filter(({ start, end }) => (start ?? 0) <= time && time <= (end ?? 0)).pop();
    const text = now?.text.replace(/\s+/g, ' ').trim() ?? '';
    // Time updates come often, and the line is a live region, so it is written just when the words
    // change.
    if (line().textContent !== text) line().textContent = text;
  }

  function show(shown: typeof cues): void {
    cues = shown;
    document.body.classList.toggle('has-random-cue', cues.length > 0);
    line().hidden = !cues.length;
    paintCue(playerCore().getState().currentTime);
  }

  function followTrack(): void {
    const pack = window.LmrLyricsPanel!.cuesFromTrack(playerCore().track);
    show(pack.timed ? pack.cues : []);
  }

  // Used before binding as well, so that a second `bind` doesn't leave two listeners.
  const stopListening = () => playerCore().off('timeupdate', paintCue).off('trackchange', followTrack);

  return {
    isTimed: () => cues.length > 0,
    bind(): void {
      stopListening().on('timeupdate', paintCue).on('trackchange', followTrack);
      followTrack();
    },
    unbind(): void {
      stopListening();
      show([]);
    },
  };
}

export function installWebPage(): void {
  const cueLine = createCueLine();
  const paintings = createLatest();
  /** Once the fog is on, each further work only colours it. */
  let fog: Promise<boolean> | null = null;

  // Colours up to three times: at once with what is known, again when the cover has been read, and
  // once more when the fog is there to take the colour. The page may be left during each wait, so
  // it is asked for again before going on.
  async function paintFog(host: HTMLElement): Promise<void> {
    const isNewest = paintings.begin();
    paintFogHex();
    await onceSounding();
    const { track } = playerCore();
    if (track && !('fog_hex' in track)) {
      await window.LmrCoverColorExtractor!.getDominantColor(trackArtworkUrl(track)).catch(() => null);
    }
    if (!isRandomLive() || isNativeScreenOpen()) return;
    paintFogHex();
    const start = () =>
      window.LmrZanferPluginRunner!.switchBackground('random', { host, stillWanted: isRandomLive });
    // A start still under way is waited for and one that succeeded is reused; one that answered
    // false is tried again with the next work.
    fog = fog?.then(isOn => isOn || start()) ?? start();
    const isOn = await fog;
    // When works change quickly, the older paintings end here, and the newest alone colours and
    // checks the page.
    if (!isRandomLive() || !isNewest()) return;
    paintFogHex();
    await window.LmrRandomChecks?.checkPage({ host, isOn, isTimed: cueLine.isTimed });
  }

  function activate({ els, panel }: ModeContext): void {
    if (!isRandomLive() || !document.body.classList.contains('lmr-full-player-open')) return;
    panel.classList.remove('is-bg-color', 'is-bg-minimal', 'is-bg-image');
    panel.classList.add(...LOOK);
    const [stage, title] = [inPanel('.full-stage'), inPanel('.full-player-meta')];
    // The title moves below the record, and `deactivate` puts it back before the search container.
    // When it is already in place it isn't moved again.
    if (stage.nextElementSibling !== title) stage.after(title);
    // The phone's own player page is in front, so neither the line of text nor the fog is started
    // behind it.
    if (isNativeScreenOpen()) {
      cueLine.unbind();
      return;
    }
    cueLine.bind();
    accept('random.page', { reason: 'ok', key: 'random-web-ui' });
    for (const layer of [els.colorBg, els.coverBg, els.coverBgFallback]) layer.hidden = true;
    els.vinylStage.hidden = false;
    void paintFog(els.immersiveHost);
  }

  async function deactivate(): Promise<void> {
    if (window.LmrFetchAbort?.keepPool()) probe('random.page', { reason: 'ok', n: 1, key: 'pool' });
    else window.LmrFetchLane!.release('random');
    neededElement('panel-player').classList.remove(...LOOK);
    neededElement('player-search-container').before(inPanel('.full-player-meta'));
    cueLine.unbind();
    if (!fog) return;
    // Forgotten before the wait, so that an `activate` in the meantime starts a new fog instead of
    // reusing the one being taken down.
    fog = null;
    await window.LmrZanferPluginRunner!.leaveBackgrounds();
  }

  window.LmrRandomWebFog = { activate, deactivate };
}
