/** A background with a quiet loop beside the reading, also in a pocket. It rests while the player is closed. */
import type { DivineModeManager } from '../../../manager';
import { playerCore } from '../../../player-core';
import type { DivinePluginContext, PluginClass } from '../../../plugin';
import { AudioToggleButtonManager } from '../sound-button';
import { LayerPlugin } from './layer-plugin';
import type { StageLayer } from './stage-layer';

declare global {
  interface Window {
    /** A hosting page's own player. */
    AudioManager?: { instance?: Partial<EventTarget> };
  }
}

/** Between two works the loop goes on for so long. */
const GRACE_MS = 2500;

/** On a page that has a player of its own, all the time. Answers with how to end it. */
function whileReading(start: () => () => void): () => void {
  const core = playerCore();
  if (!core) return start();
  let stop: (() => void) | undefined;
  let waiting = 0;

  function end(): void {
    stop?.();
    stop = undefined;
  }

  function follow(playing: boolean): void {
    clearTimeout(waiting);
    if (playing) stop ??= start();
    else if (core!.wantsPlaying()) waiting = window.setTimeout(end, GRACE_MS);
    else end();
  }

  core.on('playstate', follow);
  follow(core.getState().playing);
  return () => {
    core.off('playstate', follow);
    clearTimeout(waiting);
    end();
  };
}

export abstract class SoundingPlugin extends LayerPlugin {
  protected abstract readonly sound: { path: string; tag: string };
  layer: StageLayer | null = null;
  private maySound = false;

  /** An update keeps the sound that its button holds. */
  override async activate(manager: DivineModeManager, context: DivinePluginContext = {}): Promise<void> {
    await super.activate(manager, context);
    if (this.layer) this.startBackgroundAudio(manager, this.layer);
  }

  override async deactivate(manager: DivineModeManager): Promise<void> {
    this.stopBackgroundAudio();
    await super.deactivate(manager);
  }

  cleanup(): void {
    this.layer?.remove();
    this.layer = null;
  }

  startBackgroundAudio(manager: DivineModeManager, layer: StageLayer): void {
    if (!this.backgroundAudio && window.LmrPlayerCore?.usesNativeEngine()) return;
    const audio = (this.backgroundAudio ??= this.makeAudio());
    this.audioToggleManager ??= this.makeSwitch(manager);
    const sound = () => {
      const sounding = new AbortController();
      this.maySound = true;
      this.play(audio, sounding.signal);
      return () => {
        this.maySound = false;
        sounding.abort();
        audio.pause();
      };
    };
    layer.whileShown(() => whileReading(sound), true);
  }

  /** The phone keeps what was chosen. */
  private makeSwitch({ PluginManager }: DivineModeManager): AudioToggleButtonManager {
    const { name } = (this.constructor as PluginClass).meta;
    return new AudioToggleButtonManager({
      buttonId: `divine-${name}-audio-toggle-btn`,
      defaultEnabled: this._config?.['sound'] !== false,
      maySound: () => this.maySound,
      onChoice: sound => PluginManager.setPluginConfig(name, { sound }),
    });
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
