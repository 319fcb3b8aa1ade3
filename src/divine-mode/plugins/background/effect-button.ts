/** The button of a background's special effect. It empties while the effect runs out. */
import { clamp } from '../../../kernel/clamp';
import { type Markup, paint } from '../../../kernel/html';
import { glyph } from '../../glyph';
import {
  buttonLayout,
  makeButton,
  mayShowButtons,
  nameButton,
  placeButton,
  watchLayout,
} from './button-place';

/**
 * All fields are optional in the type, but the manager's constructor throws without `buttonId` and
 * `onClick`.
 */
export interface SpecialEffectConfig {
  buttonId?: string;
  title?: string;
  icon?: Markup;
  onClick?(): void;
  getActiveState?(): boolean;
  /** How much of the running effect is still to come, 0 to 100. */
  getProgress?(): number | null;
  /** Its place beside the short lyrics, in pixels. */
  defaultBottom?: number;
  defaultLeft?: number;
}

const KIND = 'divine-special-effect-btn';
const FLASH_MS = 600;
const PROGRESS_MS = 100;
/**
 * In the action row the button goes before the first of these that is present, so their order
 * matters.
 */
const FOLLOWERS = ['.divine-audio-toggle-btn', '#divine-plugin-selector-btn', '#background-mode-toggle'];

/**
 * Owns one button, the observer that places it anew and the timer that shows its progress.
 * `createButton` starts them as needed and `removeButton` ends them all, after which the button
 * can be created again.
 */
export class SpecialEffectButtonManager {
  readonly buttonId: string;
  title: string;
  icon: Markup;
  readonly onClick: () => void;
  readonly getActiveState: () => boolean;
  readonly getProgress: SpecialEffectConfig['getProgress'];
  readonly defaultBottom: number;
  readonly defaultLeft: number;
  specialEffectButton: HTMLElement | null = null;
  progressTimer: number | null = null;
  private _modeObserver: MutationObserver | null = null;

  constructor(options: SpecialEffectConfig) {
    if (!options.buttonId) throw new Error('SpecialEffectButtonManager: buttonId is required');
    if (!options.onClick) throw new Error('SpecialEffectButtonManager: onClick callback is required');
    this.buttonId = options.buttonId;
    // An empty title falls back to the default, whereas an offset of 0 below is kept.
    this.title = options.title || '特效';
    this.icon = options.icon ?? glyph('star');
    this.onClick = options.onClick;
    this.getActiveState = options.getActiveState ?? (() => false);
    this.getProgress = options.getProgress;
    this.defaultBottom = options.defaultBottom ?? 175;
    this.defaultLeft = options.defaultLeft ?? 10;
  }

  /**
   * May be called repeatedly: an existing button is only placed anew, and where buttons may not
   * show it is removed.
   */
  createButton(): void {
    if (!mayShowButtons()) return this.removeButton();
    if (!this.specialEffectButton) {
      const button = makeButton(this.buttonId, `translation-btn ${KIND}`, () => {
        button.classList.add('clicking');
        setTimeout(() => button.classList.remove('clicking'), FLASH_MS);
        this.onClick();
      });
      button.style.setProperty('--special-effect-btn-left', `${this.defaultLeft}px`);
      button.style.setProperty('--special-effect-btn-bottom', `${this.defaultBottom}px`);
      // Stored before the icon and title are set, because both setters touch the page only when
      // there is a button.
      this.specialEffectButton = button;
      this.setIcon(this.icon);
      this.setTitle(this.title);
      this._modeObserver = watchLayout(() => this.updateButtonPosition());
    }
    this.updateButtonPosition();
  }

  updateButtonPosition(): void {
    const button = this.specialEffectButton;
    // A frame requested by the observer can still arrive after `removeButton`, and then finds
    // nothing to place.
    if (!button) return;
    const layout = buttonLayout();
    button.classList.toggle(`${KIND}-short-mode`, layout === 'short');
    button.classList.toggle(`${KIND}-long-mode`, layout === 'long');
    button.classList.toggle(`${KIND}-landscape`, layout === 'landscape');
    button.classList.toggle('is-above-sound', document.querySelector('.divine-audio-toggle-btn') !== null);
    placeButton(button, layout, FOLLOWERS);
    this.updateButtonState();
  }

  /** The plugin calls this when its effect starts or stops. */
  updateButtonState(): void {
    if (!this.specialEffectButton) return;
    const running = this.getActiveState();
    this.specialEffectButton.classList.toggle('active', running);
    this.specialEffectButton.setAttribute('aria-pressed', String(running));
    if (running) this.startProgressUpdate();
    else this.stopProgressUpdate();
  }

  /**
   * Stops the old timer first, so that repeated state updates, which follow each change of layout,
   * never leave two running.
   */
  startProgressUpdate(): void {
    this.stopProgressUpdate();
    if (!this.getProgress) return;
    this.progressTimer = window.setInterval(() => {
      const button = this.specialEffectButton;
      // The timer ends itself once the effect is over or buttons may not show. The `active` class
      // stays until `updateButtonState` runs.
      if (!button || !mayShowButtons() || !this.getActiveState()) return this.stopProgressUpdate();
      const left = this.getProgress!();
      // A null skips this tick but keeps the timer, so progress may become known later.
      if (typeof left !== 'number') return;
      // Clamped for the style sheet: 120 is written as 100%, and -5 as 0% before the timer stops.
      button.style.setProperty('--progress-percent', `${clamp(left, 0, 100)}%`);
      if (left <= 0) this.stopProgressUpdate();
    }, PROGRESS_MS);
  }

  stopProgressUpdate(): void {
    // Clearing `undefined` does nothing, so this may be called with no timer running.
    clearInterval(this.progressTimer ?? undefined);
    this.progressTimer = null;
  }

  removeButton(): void {
    this.stopProgressUpdate();
    this._modeObserver?.disconnect();
    this.specialEffectButton?.remove();
    this._modeObserver = this.specialEffectButton = null;
  }

  getButton(): HTMLElement | null {
    return this.specialEffectButton;
  }

  /**
   * The icon is remembered even without a button, and the next `createButton` paints it.
   */
  setIcon(icon: Markup): void {
    this.icon = icon;
    if (this.specialEffectButton) paint(this.specialEffectButton, icon);
  }

  setTitle(title: string): void {
    this.title = title;
    if (this.specialEffectButton) nameButton(this.specialEffectButton, title);
  }
}
