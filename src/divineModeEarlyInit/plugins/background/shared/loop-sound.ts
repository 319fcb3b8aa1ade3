/** A background with a quiet loop beside the reading. It sounds on in a pocket, and rests while the player is closed. */
import type { DivineModeManager } from '../../../manager';
import type { DivinePluginContext } from '../../../plugin';
import { LayerPlugin } from './layer-plugin';
import type { StageLayer } from './stage-layer';

declare global {
  interface Window {
    /** A hosting page's own player. */
    AudioManager?: { instance?: Partial<EventTarget> };
  }
}

export abstract class SoundingPlugin extends LayerPlugin {
  protected abstract readonly sound: { path: string; tag: string };
  layer: StageLayer | null = null;

  /** An update keeps the sound that its button holds. */
  override async activate(manager: DivineModeManager, context: DivinePluginContext = {}): Promise<void> {
    await super.activate(manager, context);
    if (this.layer) this.startBackgroundAudio(this.layer);
  }

  override async deactivate(manager: DivineModeManager): Promise<void> {
    this.stopBackgroundAudio();
    await super.deactivate(manager);
  }

  cleanup(): void {
    this.layer?.remove();
    this.layer = null;
  }

  startBackgroundAudio(layer: StageLayer): void {
    if (!this.backgroundAudio && window.LmrPlayerCore?.usesNativeEngine()) return;
    const audio = (this.backgroundAudio ??= this.makeAudio());
    layer.whileShown(() => {
      const shown = new AbortController();
      this.play(audio, shown.signal);
      return () => {
        shown.abort();
        audio.pause();
      };
    }, true);
  }

  stopBackgroundAudio(): void {
    if (!this.backgroundAudio) return;
    this.backgroundAudio.pause();
    this.backgroundAudio.currentTime = 0;
    this.backgroundAudio = null;
    console.info(`${this.sound.tag} 背景音效已停止`);
  }

  private makeAudio(): HTMLAudioElement {
    const audio = new Audio(window.resolveZanferAsset!(this.sound.path));
    audio.onerror = event => {
      console.error(`${this.sound.tag} 背景音效加载失败:`, event);
      if (this.backgroundAudio === audio) this.backgroundAudio = null;
    };
    return Object.assign(audio, { loop: true, volume: 0.5, preload: 'auto' });
  }

  /** A refused start is tried again at the next tap, or when a hosting page's own audio starts. */
  private play(audio: HTMLAudioElement, signal: AbortSignal): void {
    if (signal.aborted || this.audioToggleManager?.isEnabled() === false) return;
    audio.play().then(
      () => console.info(`${this.sound.tag} 背景音效开始播放`),
      (error: Error) => {
        if (signal.aborted || error.name !== 'NotAllowedError') return;
        console.info(`${this.sound.tag} 背景音效自动播放被阻止，等待用户交互:`, error);
        const retry = () => audio.paused && this.play(audio, signal);
        document.addEventListener('click', retry, { once: true, signal });
        for (const player of [document.getElementById('play'), window.AudioManager?.instance]) {
          player?.addEventListener?.('play', retry, { once: true, signal });
        }
      },
    );
  }
}
