/** A billowing cloud of particles. No look starts it: a hosting page registers it when it wants it. */
import { clamp } from '../../../../kernel/clamp';
import type { DivineModeManager } from '../../../manager';
import type { DivinePluginContext } from '../../../plugin';
import { backgroundMeta, baseColourOf, LayerPlugin } from '../shared/layer-plugin';
import { between, fullCanvas, repeat, runFrames, StageLayer } from '../shared/stage-layer';
import { connectParticles, createCloudPainter } from './particle-cloud-drawing';
import { type CloudConfig, defaultConfig, Particle, SimpleNoise } from './particles';
import { tuningPanelFor } from './tuning-panel';

/** How far a particle may go beyond the canvas. */
const MARGIN = 100;

export class VolumetricCloudBackgroundPlugin extends LayerPlugin {
  static override meta = backgroundMeta(
    'volumetric-cloud-background',
    '立体云雾背景效果插件，包含3D立体感、粒子连接、向上翻涌和光影效果',
  );

  particles: Particle[] = [];
  time = 0;
  readonly config = defaultConfig();
  private readonly noise = new SimpleNoise();
  private layer: StageLayer | null = null;

  protected build(manager: DivineModeManager, context: DivinePluginContext): void {
    const layer = (this.layer = new StageLayer('volumetric-cloud-container'));
    const canvas = Object.assign(layer.element.appendChild(fullCanvas()), layer.size);
    layer.element.style.background = '#000';
    layer.darkenPage();
    const brush = canvas.getContext('2d');
    // Without a 2D context the black ground stays and nothing moves.
    if (!brush) return;
    const render = createCloudPainter(brush, baseColourOf(manager, context));
    // A dense cloud of a light colour would swallow white words.
    canvas.style.opacity = '0.5';
    layer.element.animate({ opacity: [0, 1] }, 500);
    // Needs `this.layer`, which `spawn` reads for the size, so it comes after the layer is set.
    this.initParticles();
    layer.onResize(() => {
      // The canvas still has its old size here, and the ratio needs it. Going from 800 to 1200
      // wide moves a particle from x 400 to 600.
      for (const particle of this.particles) {
        particle.x *= layer.size.width / canvas.width;
        particle.y *= layer.size.height / canvas.height;
      }
      Object.assign(canvas, layer.size);
    });
    // Read once, so a changed interval counts from the next build; the numbers in a batch are read
    // anew each time.
    const { spawnInterval } = this.config;
    layer.whileShown(() =>
      repeat(0, () => {
        this.spawnBatch();
        return spawnInterval;
      }),
    );
    layer.whileShown(() =>
      runFrames(() => {
        // Moves first and draws after, both with the live config, so most changes to it show in
        // the next frame.
        this.updateParticles(canvas);
        render(this.particles, this.config);
      }),
    );
    this.initDebugTool();
  }

  cleanup(): void {
    this.layer?.remove();
    this.layer = null;
    this.particles = [];
  }

  /**
   * A shallow copy: plain values are the caller's own, but `lightSource` is still the shared
   * object.
   */
  getConfig(): CloudConfig {
    return { ...this.config };
  }

  /**
   * Most settings are read when they are used and need nothing more. A new distance or cap changes
   * who is linked, so the links are made again at once.
   */
  updateConfig(changes: Partial<CloudConfig>): void {
    Object.assign(this.config, changes);
    if (changes.particleCount && changes.particleCount !== this.particles.length) this.initParticles();
    else if (changes.connectionDistance || changes.maxConnections)
      connectParticles(this.particles, this.config);
  }

  spawnBatch(): void {
    this.particles = this.particles.filter(({ fadeState }) => fadeState !== 'dead');
    // The `+ 1` makes the upper bound reachable: with 2 and 4, `floor` of a number from 2 to 5
    // gives 2, 3 or 4.
    this.spawn(Math.floor(between(this.config.spawnCountMin, this.config.spawnCountMax + 1)));
  }

  private initParticles(): void {
    this.particles = [];
    this.spawn(this.config.initialParticleCount);
  }

  private spawn(wanted: number): void {
    const { config, particles, layer } = this;
    // Fills up to the limit and no further: with 490 of 500 there, a wish for 20 makes 10.
    const count = Math.min(wanted, config.maxParticles - particles.length);
    if (!layer || count <= 0) return;
    for (let made = 0; made < count; made++) {
      const y = layer.size.height * between(config.spawnAreaTop, config.spawnAreaBottom);
      particles.push(
        new Particle(between(0, layer.size.width), y, 1 / config.fadeInDuration, config.particleLifetime),
      );
    }
    // Done once for the whole batch, because each call compares the particles pair by pair. It
    // also drops links to those that were just removed.
    connectParticles(particles, config);
  }

  private updateParticles({ width, height }: HTMLCanvasElement): void {
    const { noiseScale, noiseStrength, riseSpeed, fadeOutDuration } = this.config;
    // Counts frames, not milliseconds. As the third coordinate of the noise it lets the currents
    // change slowly, by 0.06 in 60 frames.
    const t = ++this.time * 0.001;
    for (const particle of this.particles) {
      // Kept from before the move, so the three pushes are sampled at the same place although x
      // and y change in between.
      const { x, y } = particle;
      // The offsets 0, 100 and 200 read distant parts of the noise, so that the three axes don't
      // move alike.
      const push = (offset: number) =>
        this.noise.noise(x * noiseScale + offset, y * noiseScale + offset, t) * noiseStrength;
      particle.updateFade();
      particle.x += push(0);
      // y grows downwards, so the subtraction makes the particle rise.
      particle.y += push(100) - 2 * riseSpeed;
      // Bounds the depth, on which the projection divides by `cameraZ - z`.
      particle.z = clamp(particle.z + 0.5 * push(200), -500, 500);
      if (particle.y < -MARGIN || particle.y > height + MARGIN) particle.startFadeOut(1 / fadeOutDuration);
      // Sideways a particle comes back on the other side, beyond the visible edge; above and below
      // it fades out.
      if (particle.x < -MARGIN) particle.x = width + MARGIN;
      else if (particle.x > width + MARGIN) particle.x = -MARGIN;
    }
    // Linking is too costly for each frame. Between two rounds the links go slightly out of date,
    // which the painter allows for.
    if (this.time % 60 === 0) connectParticles(this.particles, this.config);
  }

  private initDebugTool(): void {
    Object.assign(window, { __volumetricCloudPluginInstance: this });
    window.LmrPlayerWebDoor?.register('web.cloudInstance', this);
    try {
      // The panel is made just when the page has registered `web.cloudDebug`. If it fails, a
      // warning is logged and the cloud goes on.
      if (window.LmrPlayerWebDoor?.part('web.cloudDebug')) tuningPanelFor(this);
    } catch (error) {
      console.warn('[VolumetricCloud] 调试工具初始化失败:', error);
    }
  }
}
