/** The pager's screen, and what it changes on the page beneath. */
import { clamp } from '../kernel/clamp';
import { luminance, meanColour } from '../kernel/colour';
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { flag, probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import type { VideoPagerState, VideoPhase } from './pager-state';
import { absPlay } from './video-records';

/**
 * Builds the pager's elements, hidden, and turns the shared state into classes, attributes and
 * visibility on them and on the page. createLayer appends the markup to the body and returns the
 * methods that paint it; part finds the inner elements by id, so it can serve other modules only
 * once the layer exists. The state is mostly read: enter alone writes to it, setting the phase
 * from which the play button is then painted. Orientation must be applied before tone, because the
 * bar's tone depends on a class that orientation leaves on the root.
 */
export const PAGER_KEY = 'lmr-video-pager';
const LEVEL = 1250;
/**
 * A cover counts as light strictly above this mean luminance, so exactly 140 still gets the
 * controls for a dark picture.
 */
const LIGHT_ABOVE = 140;

const icon = (name: string) => html`<i class="lmr-i lmr-i-${name}" aria-hidden="true"></i>`;
/**
 * The strip holds two of these, so that a swipe can show the old and the new video together.
 * Moving the strip by half its height moves it by one pane.
 */
const pane = (id: string) =>
  html`<div class="lmr-vp-pane"><video id="${id}" class="lmr-vp-html" playsinline preload="auto" hidden></video></div>`;

const LAYER = () => html`
  <div id="${PAGER_KEY}" class="lmr-bar-layer" data-lmr-bar="light" role="dialog" aria-label="视频" hidden>
    <div id="lmr-vp-slide" class="lmr-vp-slide">
      <div id="lmr-vp-stage" class="lmr-vp-stage">
        <div id="lmr-vp-strip" class="lmr-vp-strip">${pane('lmr-vp-html')}${pane('lmr-vp-html-b')}</div>
        <button id="lmr-vp-play" class="lmr-vp-play" type="button" aria-label="播放" hidden>${icon('play')}</button>
      </div>
      <div id="lmr-vp-ghost" class="lmr-vp-ghost" aria-hidden="true"></div>
    </div>
    <div id="lmr-vp-dim" class="lmr-vp-dim" hidden></div>
    <button id="lmr-vp-close" class="lmr-vp-close" type="button" aria-label="关闭">${icon('back')}</button>
    <div id="lmr-vp-meta" class="lmr-vp-meta">
      <p id="lmr-vp-title" aria-live="polite"></p>
      <p id="lmr-vp-author"><img id="lmr-vp-ava" alt="" hidden><span id="lmr-vp-artist"></span></p>
    </div>
    <button id="lmr-vp-rotate" class="lmr-vp-rotate" type="button" hidden>${icon('expand')}全屏观看</button>
    <div id="lmr-vp-actions" class="lmr-vp-actions">
      <button id="lmr-vp-like" class="lmr-vp-act" type="button" aria-label="赞 0">${icon('like')}<span id="lmr-vp-like-n" class="lmr-vp-n">0</span></button>
      <button id="lmr-vp-cmt" class="lmr-vp-act" type="button" aria-label="评论 0">${icon('comment')}<span id="lmr-vp-cmt-n" class="lmr-vp-n">0</span></button>
      <button id="lmr-vp-fav" class="lmr-vp-act" type="button" aria-label="收藏">${icon('heart')}</button>
      <button id="lmr-vp-share-btn" class="lmr-vp-act" type="button" aria-label="分享">${icon('share')}</button>
    </div>
    <div id="lmr-vp-share-sheet" class="lmr-vp-share-sheet" hidden>
      <button class="lmr-vp-share-opt" type="button" data-act="copy">复制链接</button>
      <button id="lmr-vp-wechat" class="lmr-vp-share-opt" type="button" data-act="wechat">微信</button>
      <button class="lmr-vp-share-opt" type="button" data-act="cancel">取消</button>
    </div>
    <div id="lmr-vp-bar" class="lmr-vp-bar"><div id="lmr-vp-fill" class="lmr-vp-bar-fill"></div></div>
  </div>`;

/** An element of the pager, by the end of its id. */
export const part = <T extends HTMLElement = HTMLElement>(name: string) => neededElement<T>(`lmr-vp-${name}`);

/**
 * JSON.stringify quotes and escapes the address, so a bracket or quote in it can't end the url()
 * early. Without a cover the result is empty, which clears a background image set before.
 */
export const posterOf = (cover: unknown) => (cover ? `url(${JSON.stringify(absPlay(cover))})` : '');

export function createLayer(state: VideoPagerState) {
  const root = document.body.appendChild(toElement(LAYER()));
  const tone = createLatest();
  /** What the player has told last. */
  let isPlaying = true;

  // The bar turns dark only when the picture is light and also fills the screen upright, so the
  // is-port-src class must already be right when this runs.
  function setLight(isLight: boolean): void {
    root.classList.toggle('is-light-video', isLight);
    // A wide picture has black above and below it.
    root.dataset['lmrBar'] = isLight && root.classList.contains('is-port-src') ? 'dark' : 'light';
    window.LmrStatusBar?.sync();
  }

  function paintPlayBtn(playing: boolean): void {
    // Remembered so that enter can repaint the button for a new phase without asking the player.
    isPlaying = playing;
    const { open, phase } = state;
    const isBroken = phase === 'broken';
    // A broken video shows the button whatever the player told last, since it then means retry. A
    // paused one shows it only in the showing phase; while loading or moving it stays hidden.
    part('play').hidden = !open || !(isBroken || (phase === 'showing' && !playing));
    part('play').setAttribute('aria-label', isBroken ? '重试' : '播放');
  }

  return {
    root,
    paintPlayBtn,

    enter(phase: VideoPhase): void {
      // Must come first, since paintPlayBtn reads the phase from the state. Entering loading also
      // resets the remembered value to playing, so the button stays hidden in showing until a
      // pause is told.
      state.phase = phase;
      // A new video has told nothing yet.
      paintPlayBtn(isPlaying || phase === 'loading');
    },
    isLetterboxed: () => root.classList.contains('is-land-src'),

    /** With the hole the page is transparent, and the phone's own picture shows through. */
    setPagerChrome(hole: boolean): void {
      // A closed pager never gets the hole, even if the caller asks for it.
      const native = state.open && hole;
      for (const { classList } of [document.documentElement, document.body]) {
        classList.toggle('lmr-video-open', state.open);
        classList.toggle('lmr-video-native', native);
      }
      const [reason, key] = !state.open ? ['closed', 'off'] : native ? ['native-hole', 'n'] : ['html', 'h'];
      probe('video.layer', { reason, key: `ly-${key}`, native: flag(hole), z: LEVEL });
    },

    applyPagerOrient(isWideSource: boolean): void {
      const letterbox = isWideSource && !state.land;
      root.classList.toggle('is-land-src', letterbox);
      // With the lines around it, this leaves exactly one of the three classes on. A wide source
      // gets is-land-src while upright, but only is-land once the user has turned to landscape.
      root.classList.toggle('is-port-src', !letterbox && !state.land);
      root.classList.toggle('is-land', state.land);
      part('rotate').hidden = !letterbox;
      if (letterbox) probe('video.land.mat', { reason: 'black', key: 'mat', land: 0 });
    },

    /** Dark controls over a light picture. One that can't be read changes nothing. */
    applyChromeTone(cover: unknown): void {
      // Begun before the check for an empty cover, so that clearing the tone also cancels a
      // picture still on its way.
      const current = tone.begin();
      if (!cover) return setLight(false);
      const image = new Image();
      image.onload = () => {
        const mean = current() && meanColour(image);
        if (mean) setLight(luminance(mean) > LIGHT_ABOVE);
      };
      image.src = absPlay(cover);
    },

    paintBar(position: number, duration: number): void {
      // An unknown or zero duration leaves the bar as it stands. 30 of 120 gives 25%, and a
      // position past the end stops at 100%.
      if (duration) part('fill').style.width = `${clamp((position / duration) * 100, 0, 100)}%`;
    },
  };
}
