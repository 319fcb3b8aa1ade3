/** The quiet looks: black words on the work's own colour, on cream paper or on a landscape. */

import { NO_COLOUR } from '../../kernel/colour';
import { createLatest } from '../../kernel/request/latest';
import { runChecks } from '../../kernel/self-check';
import type { PageElements } from '../full/page-elements';
import { adjustColor, ensureVivid, liftToLightRange } from './colour-math';
import { awaitColour } from './cover-colour';
import { dissolve } from './dissolve';
import { clearBlackInk, syncBlackInk } from './lyric-chrome';
import { isImmersiveModeId, type ModeViewContext, nameOfLook, type PlayerVisualMode } from './mode-spec';
import { PAPER_CHECKS } from './paper-check';
import { scenicUrlForTrack } from './scenic-picture';

/**
 * Builds three of the player's looks as objects that the mode code can switch on, switch off and
 * tell of a new track. Switching one on sets its classes on the panel and black ink for the words,
 * and lays tinted paper unless the image look still has a landscape up; switching off takes
 * classes and ink away. The colour and image looks paint first from the colours already known,
 * then again in onTrack once awaitColour is through, and a token from createLatest stops an
 * overtaken track from painting. The minimal look has one fixed colour, so it has nothing to wait
 * for.
 */
const CREAM = '#F6F1E7';
/** How much darker the seek bar ends than it begins. */
const SEEK_SHADE = -50;

const colours = () => window.LmrCoverColorExtractor!;

/** Tells the styles which look is on; none for an empty id. */
export function syncPanelShellFlags({ classList }: HTMLElement, id: string): void {
  // The minimal look carries this class along with its own, so rules written for it reach both
  // looks. Each toggle is forced on or off, so one call also clears what the look before had set.
  classList.toggle('is-bg-color', id === 'color' || id === 'minimal');
  classList.toggle('is-bg-minimal', id === 'minimal');
  classList.toggle('is-bg-image', id === 'image');
  classList.toggle('is-bg-divine', id !== '' && isImmersiveModeId(id));
}

export function hideShellBackgrounds({
  colorBg,
  coverBg,
  coverBgFallback,
  immersiveHost,
}: PageElements): void {
  for (const layer of [colorBg, coverBg, coverBgFallback, immersiveHost]) layer.hidden = true;
}

/** The colour that the seek bar and the status bar go by. */
function paintAccent({ panel, seek }: PageElements, colour: string): void {
  // With this class on the root, --dominant-color is left as it is and the accent alone changes.
  const isCovered = document.documentElement.classList.contains('lmr-native-player-ui');
  for (const { style } of [document.body, panel]) {
    style.setProperty('--lmr-mode-accent', colour);
    if (!isCovered) style.setProperty('--dominant-color', colour);
  }
  const shades = `${colour}, ${adjustColor(colour, SEEK_SHADE)}`;
  panel.style.setProperty('--lmr-seek-track', `linear-gradient(to right, ${shades})`);
  seek.style.accentColor = colour;
  window.LmrStatusBar?.sync();
}

/** Lays a light tint of the colour under the whole page. */
function layPaper(els: PageElements, hex: string): void {
  const { colorBg } = els;
  const tint = liftToLightRange(hex || NO_COLOUR);
  // A hidden layer takes the tint at once, since there is nothing to fade from; a visible one
  // dissolves, and only if the tint differs. The dataset is compared because style.backgroundColor
  // may read back in another notation than it was given.
  if (colorBg.hidden) colorBg.style.backgroundColor = tint;
  else if (colorBg.dataset['tint'] !== tint) {
    dissolve(colorBg, () => {
      colorBg.style.backgroundColor = tint;
    });
  }
  colorBg.dataset['tint'] = tint;
  colorBg.hidden = false;
  paintAccent(els, tint);
}

function applyView({ els, view, hasLyrics }: ModeViewContext): void {
  // Lyrics push the vinyl aside only if the work has some: without them the vinyl stays even in
  // the lyrics view.
  els.vinylStage.hidden = view === 'lyrics' && hasLyrics;
  els.coverArtStage.hidden = true;
  els.colorTitleStage.hidden = true;
  els.lyricsPanel.hidden = !hasLyrics;
}

export function buildColorMode(): PlayerVisualMode {
  const newest = createLatest();
  return {
    ...nameOfLook('color'),
    available: true,
    shell: true,
    activate({ els, panel }) {
      hideShellBackgrounds(els);
      syncPanelShellFlags(panel, 'color');
      layPaper(els, colours().lastLightHex);
      syncBlackInk(panel);
    },
    deactivate({ panel }) {
      newest.drop();
      syncPanelShellFlags(panel, '');
      clearBlackInk(panel);
    },
    async onTrack({ els, track }) {
      const current = newest.begin();
      await awaitColour(track);
      // By now another track may have begun or the look been left, and this colour would land on
      // the wrong page.
      if (!current()) return;
      const { lastNaturalHex: natural, lastLightHex: light } = colours();
      layPaper(els, light);
      // Read back from the layer because layPaper lifts the colour it is given, so the tint can
      // differ from `light`.
      const painted = els.colorBg.dataset['tint']!;
      void runChecks(PAPER_CHECKS, { natural, light, painted }, () => current() && !els.panel.hidden);
    },
    applyView,
  };
}

export function buildMinimalMode(): PlayerVisualMode {
  return {
    ...nameOfLook('minimal'),
    available: true,
    shell: true,
    activate({ els, panel }) {
      hideShellBackgrounds(els);
      syncPanelShellFlags(panel, 'minimal');
      layPaper(els, CREAM);
      syncBlackInk(panel);
    },
    deactivate({ panel }) {
      syncPanelShellFlags(panel, '');
      clearBlackInk(panel);
    },
    applyView,
  };
}

/** The address under which the page can show the picture at once. It gets a second chance to load. */
async function loadLandscape(url: string, chances = 2): Promise<string> {
  try {
    const picture = new Image();
    // If the cache fails, the picture's own address is used, so a cache error alone costs no
    // chance.
    picture.src = await window.LmrDurableCache!.getObjectUrl(url).catch(() => url);
    // Waiting for decode lets the later swap show a finished picture; a broken one rejects here
    // and uses up a chance. After two failures the answer is an empty string, not an error.
    await picture.decode();
    return picture.src;
  } catch {
    return chances > 1 ? loadLandscape(url, chances - 1) : '';
  }
}

export function buildImageMode(): PlayerVisualMode {
  const newest = createLatest();
  /** The landscape that is there or on its way. */
  let wanted = '';

  async function show({ colorBg, coverBg }: PageElements, url: string): Promise<void> {
    if (url === wanted) return;
    wanted = url;
    const source = await loadLandscape(url);
    // Another landscape has been asked for, or deactivate has emptied `wanted`, while this one was
    // loading.
    if (url !== wanted) return;
    if (!source) {
      // Forgetting the address lets the next call for the same landscape try again instead of
      // ending at the first check.
      wanted = '';
      return;
    }
    dissolve(coverBg.hidden ? colorBg : coverBg, () => {
      coverBg.src = source;
      coverBg.hidden = false;
      colorBg.hidden = true;
    });
    window.LmrStatusBar?.sync();
  }

  return {
    ...nameOfLook('image'),
    available: true,
    shell: true,
    activate({ els, panel }) {
      syncPanelShellFlags(panel, 'image');
      // Paper lies there until the landscape has come.
      if (els.coverBg.hidden) {
        hideShellBackgrounds(els);
        layPaper(els, colours().lastLightHex);
      }
      syncBlackInk(panel);
    },
    deactivate({ panel }) {
      // Makes a load that is under way end at its check in show, and lets the same landscape be
      // loaded again when the look comes back.
      wanted = '';
      newest.drop();
      syncPanelShellFlags(panel, '');
      clearBlackInk(panel);
    },
    async onTrack({ els, track }) {
      // Not awaited, so a slow landscape doesn't hold up the accent colour.
      void show(els, scenicUrlForTrack(track));
      const current = newest.begin();
      await awaitColour(track);
      if (current()) paintAccent(els, ensureVivid(colours().lastNaturalHex || NO_COLOUR));
    },
    applyView,
  };
}
