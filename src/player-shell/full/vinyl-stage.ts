/** The record player in the middle of the page: its record turns and its arm lies on it while the work plays. */
import { resolveAsset } from '../../kernel/assets/asset-base';
import { cssUrl, fullAddress } from '../cover-address';

interface VinylOptions {
  stageEl: HTMLElement;
  albumArtEl: HTMLElement;
  discImgEl: HTMLImageElement;
  labelEl: HTMLElement;
  tonearmEl: HTMLElement;
  onStageClick(): void;
  onTonearmClick(): void;
}

export interface VinylStage {
  setCoverUrl(url: string): void;
  setPlaying(playing: boolean): void;
  setVisible(visible: boolean): void;
}

declare global {
  interface Window {
    LmrVinylStage?: { create(options: VinylOptions): VinylStage };
  }
}

const PICTURES = { disc: '/images/changpian.png', arm: '/images/changzhen3.png' };
/** The media host's picture, or without a network the one that came with the app. */
function show(picture: HTMLImageElement, path: string): void {
  picture.onerror = () => {
    picture.onerror = null;
    picture.src = resolveAsset(path);
  };
  picture.src = fullAddress(path);
}

function create(options: VinylOptions): VinylStage {
  const { stageEl, albumArtEl, discImgEl, labelEl, tonearmEl } = options;
  show(discImgEl, PICTURES.disc);
  show(tonearmEl.querySelector('img')!, PICTURES.arm);
  stageEl.addEventListener('click', options.onStageClick);
  tonearmEl.addEventListener('click', event => {
    event.stopPropagation();
    options.onTonearmClick();
  });

  return {
    setCoverUrl(url) {
      labelEl.style.backgroundImage = url.trim() && cssUrl(fullAddress(url.trim()));
    },
    // The styles swing the arm, and light the record once it has landed.
    setPlaying(playing) {
      for (const part of [albumArtEl, tonearmEl]) part.classList.toggle('playing', playing);
    },
    setVisible(visible) {
      stageEl.hidden = !visible;
    },
  };
}

export function installVinylStage(): void {
  window.LmrVinylStage = { create };
}
