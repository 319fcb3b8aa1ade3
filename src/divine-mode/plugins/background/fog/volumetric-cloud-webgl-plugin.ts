/** Rising fog in the colour of the cover: the background of 云雾升腾 and of random listening. */

import { ShaderError } from '../../../../engine3d/shader-quad';
import { NO_COLOUR } from '../../../../kernel/colour';
import { probe } from '../../../../kernel/probe';
import type { DivineModeManager } from '../../../manager';
import { wantsStillness } from '../../../page-marks';
import type { DivinePluginContext } from '../../../plugin';
import { backgroundMeta, LayerPlugin } from '../shared/layer-plugin';
import { fullCanvas, isClear, RECOVERY_MS, runFrames, StageLayer } from '../shared/stage-layer';
import { FOG_COMBO, FogRenderer, RENDER_SCALE_LO } from './fog-renderer';
import { applyTheme, pageColour, readableOpacity, TEAL, themeOf } from './fog-theme';

const SETTLE_MS = 800;

const report = (reason: string, facts = {}) => probe('cloud.webgl', { reason, key: reason, ...facts });
const nativeGlOn = () => document.documentElement.classList.contains('lmr-native-gl-bg');
const bodyValue = (name: string) => getComputedStyle(document.body).getPropertyValue(name).trim();

/**
 * The first that isn't empty wins, so an unset style property falls through to the next.
 */
export const readCoverHex = (context: DivinePluginContext): string =>
  window.LmrPlayerWebDoor!.part<{ lastNaturalHex: string }>('web.cover')?.lastNaturalHex ||
  context.dominantColor?.trim() ||
  bodyValue('--dominant-color') ||
  bodyValue('--lmr-divine-base') ||
  NO_COLOUR;

/**
 * A width or height of 0 counts as unknown and falls through, in the end to 1920 by 1080.
 */
export const ScreenSizeHelper = {
  getScreenWidth: () => window.getDivineStageSize?.().width || visualViewport?.width || innerWidth || 1920,
  getScreenHeight: () =>
    window.getDivineStageSize?.().height || visualViewport?.height || innerHeight || 1080,
};

export class VolumetricCloudWebGLPlugin extends LayerPlugin {
  static override meta = backgroundMeta(
    'volumetric-cloud-webgl',
    '神光云雾，与 LmrGlCloudRenderer 共用片元程序',
    '2.0.0',
  );

  layer: StageLayer | null = null;
  renderer: FogRenderer | null = null;
  nativeSkipped = false;
  readonly preset = FOG_COMBO;
  theme = applyTheme(TEAL.r, TEAL.g, TEAL.b);
  private settleTimer = 0;

  protected build(_manager: DivineModeManager, context: DivinePluginContext): void {
    this.theme = themeOf(readCoverHex(context));
    this.applyBackground();
  }

  override async update(manager: DivineModeManager, context: DivinePluginContext = {}): Promise<void> {
    // While the canvas is on the page, a new cover changes the colours and keeps the context.
    // Without a renderer, be it for a failure, a loss or the native fog, everything is built anew.
    if (this.renderer?.canvas.isConnected) this.setCover(readCoverHex(context));
    else await this.activate(manager, context);
  }

  applyBackground(): void {
    const { body } = document;
    const parent = window.getDivineMountParent ? window.getDivineMountParent() : body;
    // The body gets a colour just when it holds the layer itself and has none of its own yet.
    if (parent === body && isClear(body.style.backgroundColor)) {
      body.style.backgroundColor = bodyValue('--lmr-divine-base') || '#3d5244';
    }
    // This also runs again after a lost context, so the former layer, timer and renderer have to
    // go before new ones come.
    this.cleanup();
    this.nativeSkipped = nativeGlOn();
    if (this.nativeSkipped) return;
    const layer = (this.layer = new StageLayer('volumetric-cloud-webgl-container'));
    if (!layer.element.parentElement) {
      this.cleanup();
      return report('no-host');
    }
    const canvas = layer.element.appendChild(fullCanvas());
    this.initGl(canvas);
    // Stands before the check for a renderer, because it also paints the plain ground that is
    // needed when there is none.
    this.resizeCanvasBuffer();
    if (!this.renderer) return;
    // Bound to the layer's signal, so that the listener ends with the layer.
    canvas.addEventListener('webglcontextlost', () => this.recover(canvas, layer), { signal: layer.signal });
    layer.onResize(() => this.refit(canvas, layer));
    if (!wantsStillness()) layer.whileShown(() => runFrames(seconds => this.frame(seconds)));
    // One look after the start, for a context that was lost without having been replaced.
    this.settleTimer = window.setTimeout(
      () => this.renderer?.gl.isContextLost() && report('not-drawn'),
      SETTLE_MS,
    );
    this.exposeDebug();
  }

  setCover(hex: string): string {
    this.theme = themeOf(hex);
    this.show();
    return hex;
  }

  /**
   * Each step copes with a plugin that holds nothing, so it may be called twice or before the
   * first build.
   */
  cleanup(): void {
    clearTimeout(this.settleTimer);
    // The layer goes first and takes its listener along: this loss of the context asks for no new one.
    this.layer?.remove();
    this.renderer?.release();
    this.layer = this.renderer = null;
  }

  private initGl(canvas: HTMLCanvasElement): void {
    try {
      this.renderer = new FogRenderer(canvas);
    } catch (error) {
      // A `ShaderError` means that this device can't draw the fog, and the plain ground takes
      // over. Other errors are faults of the program and go on to the caller.
      if (!(error instanceof ShaderError)) throw error;
      canvas.style.visibility = 'hidden';
      report(error.reason, error.log ? { log: error.log } : {});
    }
  }

  /** Phones take contexts from a page in the pocket, and give it no new one there. */
  private recover(canvas: HTMLCanvasElement, layer: StageLayer): void {
    canvas.style.visibility = 'hidden';
    // Cleared before `show`, which picks the plain ground by the missing renderer. The layer
    // stays, since its wait for being shown starts the rebuilding.
    this.renderer = null;
    this.show();
    layer.afterShownFor(RECOVERY_MS, () => this.applyBackground());
  }

  private frame(seconds: number): void {
    // The native fog may be switched on while this one runs; the next frame then takes this one
    // down.
    if (nativeGlOn()) this.cleanup();
    // Nobody sees the fog stand for the moment that a work needs to start.
    else if (!window.__lmrMiniCore?.headStart.isOn()) this.renderer?.draw(this.theme, seconds);
  }

  /** Without WebGL the words stand on a plain, deep ground of the fog's colour. */
  private show(): void {
    const { layer, renderer, theme } = this;
    if (!layer) return;
    // The list turns into text with commas. Teal has a page colour of about 0.045, 0.568, 0.527,
    // which gives `rgb(5,65,61)`.
    const deep = pageColour(theme).map(channel => Math.round(channel * 0.45 * 255));
    layer.element.style.background = renderer ? '#000' : `rgb(${deep})`;
    // Black behind the canvas and a lowered opacity darken the fog until white words can be read
    // on it.
    renderer?.canvas.style.setProperty('opacity', readableOpacity(theme).toFixed(3));
    // Drawn at once and with no time added, so a still fog gets its picture and a new colour
    // doesn't wait for the next frame.
    renderer?.draw(theme);
  }

  private resizeCanvasBuffer(): void {
    if (this.layer) this.renderer?.resize(this.layer.size.width, this.layer.size.height);
    // Setting a canvas's size empties it, so it has to be drawn again here.
    this.show();
  }

  private refit(canvas: HTMLCanvasElement, { element, size }: StageLayer): void {
    this.resizeCanvasBuffer();
    const boxW = element.parentElement?.clientWidth ?? 0;
    const painted = canvas.clientWidth;
    // Reports a canvas that covers less than three quarters of its host: 700 of 1000 pixels is
    // reported, 800 is not. Hosts of 8 pixels or less count as not laid out.
    if (boxW > 8 && painted > 0 && painted < 0.75 * boxW) {
      report('land-half', { cssW: size.width, cssH: size.height, boxW, painted });
    }
  }

  private exposeDebug(): void {
    const handle = {
      setCover: (hex: string) => this.setCover(hex),
      // There is one preset, so whatever is passed, this fits the buffer, draws again and answers
      // with that preset.
      setPreset: () => {
        this.resizeCanvasBuffer();
        return this.preset;
      },
      getPreset: () => this.preset,
      getBufferScale: () => RENDER_SCALE_LO,
      shader: 'FOG_FRAG, as in LmrGlCloudRenderer',
    };
    Object.assign(window, { __lmrFog2d: handle });
    window.LmrPlayerWebDoor!.register('web.fog2d', handle);
  }
}
