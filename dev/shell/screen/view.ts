/*
 * Builds the screen's document inside an iframe once, then keeps it in step with the model and the
 * engine. `paint` is called on a change of the model and sets visibility, look, keys, words and
 * lists; words and lists are rebuilt only when they differ from what `drawn` remembers. While the
 * screen shows, `tick` runs once per animation frame and follows the engine's clock with the bar,
 * the times, the active row and the fog. Taps and keys go out through `press`, and the view
 * changes no model itself.
 */
import { html, paint } from '../../../src/kernel/html';
import { formatTime } from '../../../src/player-shell/core/format-time';
import { standIn } from '../addresses';
import type { Engine } from '../engine/engine';
import { INSETS } from '../phone';
import { createFog } from './fog';
import { hintOf, keyLooks } from './keys';
import { cueRow, listRows, SCREEN } from './markup';
import { assetUrl, cueAt, cuesOf, layoutOf, lookOf, type Model } from './model';
import { FOG_TEAL, PAPER } from './reports';

const FRAME = 'position: fixed; inset: 0; width: 100%; height: 100%; border: 0';
/** The page's own paint lies under all its elements; a web view's lies over the screen below it. */
const PAGE_PAINT = 'position: fixed; inset: 0; z-index: -1; background: inherit; pointer-events: none';
const BRUSH_FONT = '@font-face { font-family: 江西拙楷; src: url(/lumora/fonts/zhuokai.ttf) }';
/**
 * The largest `z-index` that browsers take, so the frame lies over the page's own layers.
 */
const TOP = '2147483647';
/** After the user has scrolled, the words stay where they are for so long. */
const HOLD_MS = 3000;

/**
 * `JSON.stringify` quotes and escapes the address, so brackets, spaces or quotes in it can't end
 * the `url()` early.
 */
const picture = (url = '') => (url ? `url(${JSON.stringify(standIn(url))})` : 'none');

/** RRGGBB or AARRGGBB as CSS has it. */
const colour = (hex = '') => (/^[0-9a-f]{6,8}$/i.test(hex) ? `#${hex.slice(-6)}${hex.slice(0, -6)}` : '');

/**
 * Touches the document only when the text differs, as `tick` calls this on every frame.
 */
function write(element: Element, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}

/** Draws the screen in a frame of its own, so that neither taps nor styles pass between it and the page. */
export class ScreenView {
  private readonly frame: HTMLIFrameElement;
  private readonly pagePaint: HTMLElement;
  private readonly root: HTMLElement;
  private readonly bar: HTMLInputElement;
  private readonly drawFog: (hex: string) => void;
  /**
   * Set by the first `paint`; `tick` and the other painters rely on it.
   */
  private model!: Model;
  /** What is painted at present. */
  private readonly drawn = { cues: '', list: '', look: '', cue: -1, playing: false };
  private isTicking = false;
  private isDragging = false;
  private heldUntil = 0;

  constructor(
    page: Window,
    styles: string,
    private readonly engine: Engine,
    press: (key: string, value: string) => void,
  ) {
    this.frame = Object.assign(page.document.createElement('iframe'), {
      id: 'phone-player',
      title: '播放器',
    });
    this.frame.style.cssText = FRAME;
    this.pagePaint = page.document.createElement('div');
    this.pagePaint.style.cssText = PAGE_PAINT;
    // The frame must be in the page before its `contentDocument` exists, so this comes before the
    // writing below.
    page.document.documentElement.append(this.frame);
    page.document.body.append(this.pagePaint);
    const own = this.frame.contentDocument!;
    own.write('<!doctype html><html lang="zh-CN"><title>播放器</title><style></style><body>');
    own.close();
    own.querySelector('style')!.textContent = styles + BRUSH_FONT;
    paint(own.body, SCREEN);
    this.root = own.querySelector('main')!;
    this.root.style.cssText = `--top: ${INSETS.top}px; --bottom: ${INSETS.bottom}px`;
    this.bar = this.one('input');
    this.drawFog = createFog(this.one('.fog'));

    this.root.addEventListener('click', ({ target }) => {
      // The nearest ancestor with a `data-key` names the key, so a tap on an icon counts for its
      // button. A tap outside them is passed on as `nothing`.
      const { key = 'nothing', value = '' } =
        (target as Element).closest<HTMLElement>('[data-key]')?.dataset ?? {};
      press(key, value);
    });
    // While the user drags, `tick` leaves the bar alone and shows the time under the thumb. The
    // seek is sent once, on release.
    this.bar.addEventListener('input', () => (this.isDragging = true));
    this.bar.addEventListener('change', () => {
      this.isDragging = false;
      press('seek', this.bar.value);
    });
    // As the keyboard of a phone does.
    own.addEventListener('keydown', ({ key }) => key === 'Escape' && page.__shell!.back());
    const lyrics = this.one('.lyrics');
    lyrics.addEventListener('keydown', ({ key }) => key === 'Enter' && press('view', ''));
    for (const scroll of ['wheel', 'touchmove']) {
      lyrics.addEventListener(scroll, () => (this.heldUntil = Date.now() + HOLD_MS), { passive: true });
    }
  }

  slide(way: 'in' | 'out', ms: number, fromBelow: boolean): void {
    // Must be read before the running animations are cancelled, for they hold the frame in place.
    // A slide that is turned back halfway thus goes on from where it stands.
    const now = fromBelow ? 'translateY(100%)' : getComputedStyle(this.frame).transform;
    for (const running of this.frame.getAnimations()) running.cancel();
    // With reduced motion the frame jumps to its end at once, though `PlayerScreen` still waits
    // its full time before it tells `opened` or `closed`.
    const duration = matchMedia('(prefers-reduced-motion: reduce)').matches ? 0 : ms;
    const transform = [now, way === 'in' ? 'none' : 'translateY(100%)'];
    this.frame.animate(
      { transform },
      { duration, easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)', fill: 'forwards' },
    );
    if (way === 'in') this.frame.focus();
  }

  toast(message: string): void {
    Object.assign(this.one('.toast'), { textContent: message, hidden: !message });
  }

  paint(model: Model): void {
    this.model = model;
    const isBelow = model.suspended || model.revealed;
    // A suspended or revealed screen goes to -2, below `pagePaint` at -1. That layer carries the
    // page's background and covers the screen while the page's elements lie above it.
    Object.assign(this.frame.style, { display: model.showing ? '' : 'none', zIndex: isBelow ? '-2' : TOP });
    this.frame.inert = isBelow;
    this.pagePaint.hidden = !(isBelow && model.showing);
    // A hidden screen isn't painted further. The loop sees the same flag at its next frame and
    // stops.
    if (!model.showing) return;
    this.paintLook();
    write(this.one('h1'), model.track?.title ?? '');
    write(this.one('.names p'), model.track?.artist ?? '');
    this.paintKeys();
    this.paintCues();
    this.paintList();
    // Starts the loop only if none runs; otherwise each paint would add another one.
    if (!this.isTicking) this.tick();
  }

  private paintLook(): void {
    const { model, root } = this;
    const { chrome, bg, lyric, vinyl, extras } = lookOf(model);
    // Shell and cream looks always take dark ink; other looks take it only with `paperInk`.
    const isOnPaper = chrome === 'shell' || chrome === 'cream' || extras.paperInk;
    Object.assign(root.dataset, {
      chrome,
      bg,
      lyric,
      layout: layoutOf(model),
      ink: isOnPaper ? 'dark' : 'light',
    });
    const { pinyin, translation, locked, effectOn, actions, track } = model;
    const marks = {
      vinyl,
      pinyin,
      translation,
      locked,
      effect: effectOn,
      timed: track?.timed,
      recording: actions.followRec,
    };
    for (const [name, on] of Object.entries(marks)) root.classList.toggle(`is-${name}`, Boolean(on));
    // An empty value removes the property from the root. `colour` moves a leading alpha to the
    // end, as CSS wants it: `80FFFFFF` becomes `#FFFFFF80`.
    const values = {
      paper: model.coverHex || PAPER,
      fog: model.fogHex || model.coverHex || FOG_TEAL,
      scene: picture(bg === 'image' ? model.scenicUrl : assetUrl(model, extras.bgAsset)),
      cover: picture(model.coverUrl),
      disc: picture(assetUrl(model, extras.vinylDisc)),
      arm: picture(assetUrl(model, extras.vinylArm)),
      // White would be lost on a landscape that shows through white.
      heard: bg === 'image' ? '' : colour(extras.seekFill),
      rest: bg === 'image' ? '' : colour(extras.seekTrack),
    };
    for (const [name, value] of Object.entries(values)) root.style.setProperty(`--${name}`, value);
  }

  /**
   * Runs on paint and again when playing starts or stops, since the looks of the keys depend on
   * both. Each name must have its key in the markup, with the icon as first child and the note as
   * last.
   */
  private paintKeys(): void {
    const { model, drawn } = this;
    for (const [name, { shown, on, icon, label, note = '', disabled }] of Object.entries(
      keyLooks(model, drawn.playing),
    )) {
      const key = this.one<HTMLButtonElement>(`.key[data-key="${name}"]`);
      Object.assign(key, { hidden: !shown, disabled: Boolean(disabled) });
      if (on !== undefined) key.setAttribute('aria-pressed', String(on));
      if (label) key.setAttribute('aria-label', label);
      if (icon) key.firstElementChild!.className = `lmr-i lmr-i-${icon}`;
      write(key.lastElementChild!, note);
    }
    this.bar.disabled = Boolean(model.actions.followRead);
    this.root.classList.toggle('is-playing', drawn.playing);
    write(this.one('.hint'), hintOf(model, drawn.playing));
  }

  private paintCues(): void {
    const { model, drawn } = this;
    // The id together with the cues' text, so a track that is sent again unchanged doesn't rebuild
    // the rows or lose the scroll position.
    const cues = `${model.track?.trackId} ${model.track?.cuesJson}`;
    const look = [model.modeId, layoutOf(model), model.pinyin, model.translation].join();
    if (cues === drawn.cues && look === drawn.look) return;
    // Only new words rebuild the rows. A change of look keeps them and just centres the sounding
    // row anew, since its place may have moved.
    if (cues !== drawn.cues) {
      paint(this.one('.lyrics'), html`${cuesOf(model).map(cueRow)}`);
      this.one('.lyrics').scrollTop = 0;
    }
    Object.assign(drawn, { cues, look });
    // Ends the hold of a recent scroll, or the jump below would be skipped.
    this.heldUntil = 0;
    this.showCue(this.soundingCue(), 'auto');
  }

  private paintList(): void {
    const { model, drawn } = this;
    const rows = listRows(model);
    // Without this, each paint would rebuild the list and pull the focus back to its current row.
    if (rows.text === drawn.list) return;
    drawn.list = rows.text;
    const list = this.one('.list');
    this.one('.lists').hidden = !model.list;
    paint(list, rows);
    (list.querySelector<HTMLElement>('[aria-current="true"]') ?? list.querySelector('button'))?.focus();
  }

  /** Until the engine has come to the work that is shown, its clock is another work's. */
  private soundingCue(): number {
    const { trackId, currentTime } = this.engine.state();
    return cueAt(this.model, trackId === this.model.track?.trackId ? currentTime : 0);
  }

  private showCue(index: number, behavior: ScrollBehavior): void {
    const lyrics = this.one('.lyrics');
    // Index -1, which stands for no cues, finds no row; then the old mark is removed and nothing
    // scrolls.
    const row = lyrics.children[index] as HTMLElement | undefined;
    this.drawn.cue = index;
    lyrics.querySelector('.is-active')?.classList.remove('is-active');
    row?.classList.add('is-active');
    // During a hold the mark still moves but the words stay. Scrolling resumes with the first new
    // row after it.
    if (!row || !this.model.track?.timed || Date.now() < this.heldUntil) return;
    // Puts the middle of the row at the middle of the view: a row of 40 at offset 600 in a view of
    // 400 gives 600 + (40 - 400) / 2 = 420.
    lyrics.scrollTo({ top: row.offsetTop + (row.offsetHeight - lyrics.clientHeight) / 2, behavior });
  }

  private tick(): void {
    this.isTicking = this.model.showing;
    if (!this.isTicking) return;
    const { currentTime, duration, playing } = this.engine.state();
    // A duration of 0 would make the share NaN, so the bar stands at the start until the length is
    // known.
    if (!this.isDragging) this.bar.value = String(duration ? currentTime / duration : 0);
    // Read from the bar and not from the clock, so the fill follows the thumb during a drag. At 60
    // of 240 seconds it is 25%.
    this.bar.style.setProperty('--at', `${Number(this.bar.value) * 100}%`);
    write(
      this.bar.previousElementSibling!,
      formatTime(this.isDragging ? Number(this.bar.value) * duration : currentTime),
    );
    write(this.bar.nextElementSibling!, duration ? formatTime(duration) : '--:--');
    // The engine's play state isn't in the model, so a change of it is noticed here and the keys
    // are painted again.
    if (playing !== this.drawn.playing) {
      this.drawn.playing = playing;
      this.paintKeys();
    }
    const cue = this.soundingCue();
    // The line that the reader repeats stays, though the voice has just left it.
    if (cue !== this.drawn.cue && !this.model.actions.followPause) this.showCue(cue, 'smooth');
    if (this.model.fogHex !== null) this.drawFog(this.model.fogHex || FOG_TEAL);
    this.frame.contentWindow!.requestAnimationFrame(() => this.tick());
  }

  private one<Found extends HTMLElement = HTMLElement>(selector: string): Found {
    return this.root.querySelector(selector)!;
  }
}
