/** The switch of a background's loop sound. The page shows one at most. */
import { paint } from '../../../kernel/html';
import { glyph } from '../../glyph';
import {
  buttonLayout,
  makeButton,
  mayShowButtons,
  nameButton,
  placeButton,
  watchLayout,
} from './button-place';

export interface AudioToggleOptions {
  referenceButton?: HTMLElement | null;
  audioElement?: HTMLAudioElement | null;
  buttonId?: string;
  defaultEnabled?: boolean;
  /** Otherwise a press only says what is to sound later. */
  maySound?(): boolean;
  onChoice?(on: boolean): void;
}

/**
 * Serves as the button's class, the stem of its mode classes and the selector for duplicates, so
 * all managers' buttons can be found through it.
 */
const KIND = 'divine-audio-toggle-btn';

export class AudioToggleButtonManager {
  readonly buttonId: string;
  referenceButton: HTMLElement | null;
  audioElement: HTMLAudioElement | null;
  isAudioEnabled: boolean;
  audioToggleButton: HTMLElement | null = null;
  private _modeObserver: MutationObserver | null = null;

  /**
   * Sound counts as on unless defaultEnabled says otherwise. Nothing is added to the page until
   * createButton.
   */
  constructor(readonly options: AudioToggleOptions = {}) {
    this.buttonId = options.buttonId ?? `${KIND}-${Date.now()}`;
    this.referenceButton = options.referenceButton ?? null;
    this.audioElement = options.audioElement ?? null;
    this.isAudioEnabled = options.defaultEnabled ?? true;
  }

  /**
   * Can be called again: an existing button is kept and placed anew, and where buttons may not
   * show, it is taken away.
   */
  createButton(): void {
    if (!mayShowButtons()) return this.removeButton();
    if (!this.audioToggleButton) {
      this.audioToggleButton = makeButton(this.buttonId, `translation-btn ${KIND}`, () => this.toggleAudio());
      // Keeps the touch from reaching handlers further up the page. The click that toggles the
      // sound still follows.
      this.audioToggleButton.addEventListener('touchstart', event => event.stopPropagation(), {
        passive: true,
      });
      this._modeObserver = watchLayout(() => this.updateButtonPosition());
    }
    // The mark must go before the position update, which returns early for a marked button.
    delete this.audioToggleButton.dataset['lmrAudioDiscarded'];
    this.removeDuplicateButtons();
    this.updateButtonPosition();
  }

  /**
   * Runs on creation and at each layout change the watcher reports. It refreshes the on or off
   * look as well.
   */
  updateButtonPosition(): void {
    const button = this.audioToggleButton;
    if (!button || button.dataset['lmrAudioDiscarded']) return;
    const layout = buttonLayout();
    button.classList.toggle(`${KIND}-short-mode`, layout === 'short');
    button.classList.toggle(`${KIND}-long-mode`, layout !== 'short');
    placeButton(button, layout, ['#divine-plugin-selector-btn', '#background-mode-toggle']);
    // The effect button makes room, and stands above it.
    document.querySelector('.divine-special-effect-btn')?.classList.add('is-above-sound');
    this.updateButtonState();
  }

  updateButtonState(): void {
    const { audioToggleButton: button, isAudioEnabled: on } = this;
    if (!button) return;
    button.classList.toggle('audio-enabled', on);
    button.classList.toggle('audio-disabled', !on);
    nameButton(button, on ? '音效：开启' : '音效：关闭');
    this.updateButtonIcon();
  }

  updateButtonIcon(): void {
    const button = this.audioToggleButton;
    const sign = this.isAudioEnabled ? 'volume-high' : 'volume-off';
    // Paints when the wanted sign is not there yet, so repeated layout updates leave the icon's
    // elements alone.
    if (button && !button.querySelector(`.fa-${sign}`)) paint(button, glyph(sign));
  }

  /**
   * The new state is shown and reported through onChoice before the sound is touched, so the
   * choice stands even if playback fails or there is no audio element.
   */
  toggleAudio(): void {
    const { audioElement: sound, options } = this;
    this.isAudioEnabled = !this.isAudioEnabled;
    this.updateButtonState();
    options.onChoice?.(this.isAudioEnabled);
    if (!this.isAudioEnabled) sound?.pause();
    else if (options.maySound?.() ?? true)
      sound?.play().catch(error => console.warn('[AudioToggleButton] 音效播放失败:', error));
  }

  /**
   * Silences the new element if the switch is off, but does not start it if the switch is on.
   */
  setAudioElement(sound: HTMLAudioElement | null): void {
    this.audioElement = sound;
    if (!this.isAudioEnabled) sound?.pause();
  }

  setReferenceButton(button: HTMLElement | null): void {
    this.referenceButton = this.options.referenceButton = button;
    this.updateButtonPosition();
  }

  isEnabled(): boolean {
    return this.isAudioEnabled;
  }

  /**
   * Goes through toggleAudio, so a real change also reaches onChoice and the sound; an equal value
   * does nothing.
   */
  setEnabled(on: boolean): void {
    if (on !== this.isAudioEnabled) this.toggleAudio();
  }

  /** The sound itself is its plugin's to stop. */
  removeButton(): void {
    // The watcher is made together with the button and ends with it. isAudioEnabled stays, so a
    // button created later shows the last choice.
    this._modeObserver?.disconnect();
    this.audioToggleButton?.remove();
    this._modeObserver = this.audioToggleButton = null;
  }

  removeDuplicateButtons(): void {
    for (const other of document.querySelectorAll<HTMLElement>(`.${KIND}`)) {
      if (other === this.audioToggleButton) continue;
      // Another manager may still hold this element. The mark makes its updateButtonPosition leave
      // the button alone instead of placing it again.
      other.dataset['lmrAudioDiscarded'] = '1';
      other.remove();
    }
  }
}
