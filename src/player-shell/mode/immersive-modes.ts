/** The looks that show one line at a time over a moving background. The runner starts and stops that. */

import { NO_COLOUR } from '../../kernel/colour';
import { createLatest } from '../../kernel/request/latest';
import type { WorkTrack } from '../../kernel/work';
import type { PageElements } from '../full/page-elements';
import { ensureVivid } from './colour-math';
import { awaitColour } from './cover-colour';
import { lyricStyles, unwrapContainer, wrapActiveLine } from './immersive-lyrics';
import { clearBlackInk } from './lyric-chrome';
import { LOOKS, nameOfLook, type PlayerVisualMode } from './mode-spec';

/**
 * Leaving `available` out counts as available; only an explicit false turns the look off.
 */
export type ImmersiveLook = Pick<PlayerVisualMode, 'id' | 'label' | 'desc' | 'icon'> & {
  available?: boolean;
};

const IMMERSIVE_IDS = LOOKS.filter(({ spec }) => spec.chrome === 'immersive').map(({ id }) => id);
const MARK = 'data-background-mode';

/**
 * Shared by all the modes made here, so a look that is activated without a track still knows the
 * last one.
 */
let lastTrack: WorkTrack | null = null;
/**
 * Tells a colour search whether a newer one has begun or the look was left since.
 */
const cloudPaint = createLatest();

const rootHas = (name: string) => document.documentElement.classList.contains(name);

/**
 * Gives the page the vivid colour but the fog and the app the natural one: for #336699 the styles
 * get #0c5399 and `setCover` gets #336699.
 */
function paintCloudBase({ panel, immersiveHost }: PageElements, hex: string): void {
  const natural = hex.toLowerCase() === NO_COLOUR ? '' : hex;
  const vivid = ensureVivid(natural);
  const isCovered = rootHas('lmr-native-player-ui');
  const isNativeGl = rootHas('lmr-native-gl-bg');
  for (const { style } of [document.body, panel]) {
    // Under the phone's own player page `--dominant-color` is left untouched; the divine base is
    // set in either case.
    if (!isCovered) style.setProperty('--dominant-color', vivid);
    style.setProperty('--lmr-divine-base', vivid);
  }
  // A filled host would hide what is drawn beneath it.
  immersiveHost.style.backgroundColor = isCovered || isNativeGl ? 'transparent' : vivid;
  window.LmrPlayerWebDoor!.part<{ setCover(hex: string): void }>('web.fog2d')?.setCover(hex);
  const app = window.LumoraNativeApp;
  if (isCovered || app?.isNativePlayerUiOpen()) {
    // The app keeps its present background when there is no natural colour to send.
    if (natural) void app?.setNativeGlBg(true, 'cloud', natural);
  } else if (isNativeGl) app?.punchNativeGlPaint();
}

/**
 * Paints twice: at once with the last known colour, so there is no gap, and again when the track's
 * own colour is found. If none is found, the first paint stays.
 */
async function extractCloudBase(els: PageElements): Promise<void> {
  const current = cloudPaint.begin();
  paintCloudBase(els, window.LmrCoverColorExtractor!.lastNaturalHex);
  const colour = await awaitColour(lastTrack);
  // The wait may outlast the track or the look. Without these checks a slow answer would paint
  // over a newer track's colour or another look's background.
  if (colour && current() && document.body.classList.contains('lmr-mode-cloud')) paintCloudBase(els, colour);
}

function clearCloudBase({ panel, immersiveHost }: PageElements): void {
  // Comes with the clearing so that a search still under way can't paint the base again
  // afterwards.
  cloudPaint.drop();
  for (const { style } of [document.body, panel]) style.removeProperty('--lmr-divine-base');
  immersiveHost.style.removeProperty('background-color');
}

/**
 * Only hides. Leaving an immersive look doesn't bring these layers back, so the next look has to
 * show those it needs.
 */
function hideClassicLayers(els: PageElements): void {
  const { vinylStage, coverArtStage, colorBg, colorTitleStage, coverBg, coverBgFallback } = els;
  for (const layer of [vinylStage, coverArtStage, colorBg, colorTitleStage, coverBg, coverBgFallback]) {
    layer.hidden = true;
  }
}

/** Until the voice begins, the first line stands there. */
function wrapActive({ els: { lyricsBody } }: { els: PageElements }): void {
  // While the text follows the voice, the injected styles hide every line that isn't active. With
  // none marked, the panel would be blank. A line that is already active is left alone.
  if (
    lyricsBody.matches('.is-following') &&
    !lyricsBody.querySelector('.lyric-line:is(.active, .is-active)')
  ) {
    lyricsBody.querySelector('.lyric-line:not(.translation)')?.classList.add('active', 'is-active');
  }
  wrapActiveLine(lyricsBody);
}

function createImmersiveMode(look: ImmersiveLook): PlayerVisualMode {
  const isCloud = look.id === 'cloud';
  return {
    ...look,
    available: look.available !== false,
    immersive: true,
    // From one immersive look to another, this runs without the other's `deactivate`.
    activate({ els, body, doc, track }) {
      // Set before `extractCloudBase`, which reads it. A missing track keeps the former one,
      // whereas `onTrack` stores null as well.
      lastTrack = track ?? lastTrack;
      lyricStyles.inject(doc);
      body.classList.add('lmr-immersive-active');
      body.style.removeProperty('background-color');
      els.panel.classList.add('is-bg-divine', 'is-immersive-plugins-active', 'is-bg-immersive');
      // These marks go on before `wrapActive`, because `wrapActiveLine` gives up unless `isDivine`
      // holds.
      for (const element of [body, els.panel]) element.setAttribute(MARK, 'divine');
      clearBlackInk(els.panel);
      hideClassicLayers(els);
      // Coming straight from the cloud look, nothing else has cleared its colour or dropped its
      // search.
      if (isCloud) void extractCloudBase(els);
      else clearCloudBase(els);
      wrapActive({ els });
    },
    deactivate({ els, body, doc }) {
      unwrapContainer(els.lyricsBody);
      clearCloudBase(els);
      body.classList.remove(
        'lmr-immersive-active',
        'portrait-long-mode',
        'long-mode',
        'landscape-lyric-mode',
      );
      // This is the mark that the corner's lock writes as `dataset.screenLocked`.
      body.removeAttribute('data-screen-locked');
      for (const element of [body, els.panel]) element.removeAttribute(MARK);
      lyricStyles.remove(doc);
    },
    onTrack({ els, track }) {
      lastTrack = track;
      // The former line is unwrapped before a new one is chosen and wrapped, so no old characters
      // stay behind.
      unwrapContainer(els.lyricsBody);
      wrapActive({ els });
      if (isCloud) void extractCloudBase(els);
    },
    applyView({ els, hasLyrics }) {
      // Repeated with each view, in case a layer was shown again since activation.
      hideClassicLayers(els);
      els.lyricsPanel.hidden = !hasLyrics;
      wrapActive({ els });
    },
    onLyricHighlight: wrapActive,
    // Does nothing until divine mode's manager has been loaded.
    onTimeUpdate: () => window.DivineModeManagerEarly?.checkAndTriggerEarlyFadeOut(),
  };
}

export function installImmersiveModes(): void {
  const LmrImmersiveModeBase = {
    IMMERSIVE_IDS,
    create: createImmersiveMode,
    isImmersiveId: (id: string) => IMMERSIVE_IDS.includes(id),
    setLastTrack: (track: WorkTrack | null) => void (lastTrack = track),
  };
  const LmrImmersivePlayerModes = {
    // Each call makes new mode objects, but they still share the last track and the cloud's
    // search.
    buildAll: () => IMMERSIVE_IDS.map(id => createImmersiveMode(nameOfLook(id))),
  };
  Object.assign(window, { LmrImmersiveModeBase, LmrImmersivePlayerModes });
  window.LmrPlayerWebDoor!.register('web.immersiveBase', LmrImmersiveModeBase);
  window.LmrPlayerWebDoor!.register('web.immersiveModes', LmrImmersivePlayerModes);
}
