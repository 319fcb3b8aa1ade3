/*
 * Keeps one model and changes it from two sides: calls that come over the bridge, and keys that
 * the user presses in the view. Changes are merged into the model through `change`, which then
 * repaints the view; what the page must hear goes back as events through `context.tell`, and
 * playback keys go straight to the engine. The view is built at the first `open` and kept for
 * later ones, so whatever arrives before that is only remembered. Slides, the lock and toasts run
 * on named timers, where a new timer replaces the old one of its name.
 */
import type {
  EngineState,
  Loose,
  NativeEvents,
  ScreenTrack,
  ScreenVisual,
} from '../../../src/kernel/native-bridge';
import type { Context } from '../context';
import { assetUrl, cuesOf, freshModel, layoutOf, lookOf, type Model } from './model';
import { engineReport } from './reports';
import { ScreenView } from './view';

type Events = NativeEvents['LumoraPlayerUi'];

const SLIDE_MS = 240;
const LOCK_SHOWN_MS = 2500;
const TOAST_MS = 2000;
/** On the cream page these keys open the screen's own lists, elsewhere the page's sheets. */
const LISTS = ['queue', 'mode', 'sleep', 'share'] as const;

/** The phone's own player screen. It knows what came over the bridge and what the engine does, nothing of the page. */
export class PlayerScreen {
  readonly model = freshModel();
  /** Laid over every report, to see what the app makes of a bad one. */
  overruled: Loose = {};
  /** How often a work or a look was sent, and when the screen was last asked to open. */
  readonly heard = { tracks: 0, visuals: 0, openAt: 0 };
  /**
   * Null until the first `open`. Changes made earlier reach the model alone and are painted when
   * `open` sets its track.
   */
  private view: ScreenView | null = null;
  private ambient: HTMLAudioElement | null = null;
  /**
   * Opening and closing share the `slide` slot, so whichever starts last cancels what the other
   * still had to tell.
   */
  private readonly timers = { slide: 0, lock: 0, toast: 0 };

  constructor(
    private readonly context: Pick<Context, 'phone' | 'natives' | 'tell'>,
    private readonly page: Window,
    private readonly styles: string,
  ) {}

  // What the page calls

  async open(track: ScreenTrack): Promise<Loose> {
    // `showMs` is counted from here, so it includes the wait and the building of the view.
    this.heard.openAt = this.page.performance.now();
    // Read before the merge below sets it to true. It decides whether the frame starts from below
    // or from where it stands.
    const { showing } = this.model;
    // A new opening drops the rotation, lock and suspension of the last one. Queue, modes, specs
    // and actions stay as they were.
    const upright = { suspended: false, revealed: false, rotated: false, locked: false, lockShown: true };
    Object.assign(this.model, upright, {
      showing: true,
      list: '',
      modeId: track.modeId,
      layout: track.chromeLayout,
    });
    // `close` clears this slot, so a screen that is closed within 240 ms doesn't tell `opened`.
    this.after('slide', SLIDE_MS, () => this.tell('opened', undefined));
    // As on a phone, the answer comes after whatever was told before.
    await new Promise<void>(resolve => this.context.natives.setTimeout(resolve));
    this.view ??= new ScreenView(this.page, this.styles, this.context.phone.engine, (key, value) =>
      this.press(key, value),
    );
    // This also paints, which makes the frame visible before it slides. A close without a slide
    // may have come during the wait; then `showing` is false and nothing slides in.
    this.setTrack(track);
    if (this.model.showing) this.view.slide('in', SLIDE_MS, !showing);
    return { showMs: Math.round(this.page.performance.now() - this.heard.openAt), cueN: track.cues.length };
  }

  /**
   * Tells `closed` once for one opening: a second call during the slide replaces the pending end,
   * and a call after it finds `showing` false and returns.
   */
  close(slides: boolean): void {
    if (!this.model.showing) return;
    this.stopAmbient();
    const end = () => {
      this.setFog(false);
      this.change({ showing: false });
      this.tell('closed', undefined);
    };
    this.context.natives.clearTimeout(this.timers.slide);
    if (!slides) return end();
    // A suspended or revealed screen lies under the page. It has to come on top again for the
    // slide to be seen.
    this.change({ suspended: false, revealed: false });
    this.view?.slide('out', SLIDE_MS, false);
    // `showing` stays true until the slide has ended, since a paint with it false takes the frame
    // off the page at once.
    this.after('slide', SLIDE_MS, end);
  }

  /**
   * Merges into the same object and never replaces it, because `screenCalls` and the view hold
   * references to it.
   */
  change(changed: Partial<Model>): void {
    Object.assign(this.model, changed);
    this.view?.paint(this.model);
  }

  /**
   * An empty `coverHex` or `scenicUrl` keeps the previous work's value, so the paper doesn't lose
   * its colour. `coverUrl`, `pinyin` and `translation` are taken as they come, even when empty or
   * false.
   */
  setTrack(track: ScreenTrack): void {
    this.heard.tracks++;
    const { coverUrl, coverHex, scenicUrl, pinyin, translation } = track;
    const kept = this.model;
    this.change({
      track,
      coverUrl,
      pinyin,
      translation,
      coverHex: coverHex || kept.coverHex,
      scenicUrl: scenicUrl || kept.scenicUrl,
    });
  }

  setVisual({ id, spec, coverHex, scenicUrl, warmUrl }: ScreenVisual): void {
    // A visual with `warmUrl` only has the picture fetched ahead. The rest of it is ignored, and
    // it isn't counted in `heard`.
    if (warmUrl) {
      new Image().src = warmUrl;
      return;
    }
    this.heard.visuals++;
    const { model } = this;
    if (spec) {
      // The ambient sound is looked up by mode, so it ends with its mode. A new spec for the same
      // mode lets it play on.
      if (id !== model.modeId) this.stopAmbient();
      // Only immersive looks keep rotation and lock. For those `stands` is false, which
      // `Object.assign` skips.
      const stands = spec.chrome !== 'immersive' && { rotated: false, locked: false };
      Object.assign(model, stands, { modeId: id, specs: { ...model.specs, [id]: spec } });
    }
    this.change({ coverHex: coverHex || model.coverHex, scenicUrl: scenicUrl || model.scenicUrl });
  }

  /** The fog is a part of the screen, and can't be had without it. */
  setFog(on: boolean, base = ''): boolean {
    // With the screen showing, `setFog(true)` stores `''`, which is fog without a colour of its
    // own. With it hidden, the same call stores null and returns false.
    const draws = on && this.model.showing;
    this.change({ fogHex: draws ? base : null });
    this.page.document.documentElement.classList.toggle('lmr-native-gl-bg', draws);
    return draws;
  }

  async toggleAmbient(): Promise<{ on: boolean; error?: string }> {
    const on = !this.model.ambientOn;
    // The old sound is paused on either turn of the switch, so that two never play over each
    // other.
    this.ambient?.pause();
    this.change({ ambientOn: on });
    if (!on) return { on };
    const sound = (this.ambient = this.context.natives.newAudio());
    Object.assign(sound, {
      src: assetUrl(this.model, lookOf(this.model).extras.audioAsset),
      loop: true,
      volume: 0.4,
    });
    // A refused `play()` is swallowed and still answers as on. Only an error on the element itself
    // is reported as `no-asset`.
    await sound.play().catch(() => {});
    return sound.error ? { on, error: 'no-asset' } : { on };
  }

  stopAmbient(): void {
    this.ambient?.pause();
    this.change({ ambientOn: false, effectOn: false });
  }

  /**
   * A second toast restarts the clock: with 2000 ms each, one at 0 and one at 1500 leave the text
   * up until 3500.
   */
  toast(message: string, ms = TOAST_MS): void {
    this.view?.toast(message);
    this.after('toast', ms, () => this.view?.toast(''));
  }

  /**
   * `overruled` is spread last, so its keys win over the facts that were made.
   */
  report<Facts extends object>(make: (model: Model, sound: EngineState) => Facts): Facts {
    return { ...make(this.model, this.context.phone.engine.state()), ...this.overruled };
  }

  engineReport(): Partial<EngineState> {
    return this.report(engineReport);
  }

  // What the user does

  private press(key: string, value: string): void {
    const { model } = this;
    const { engine } = this.context.phone;
    // Falsy on looks other than cream. There `queue` or `share` falls through to the default case
    // and is told as an `action`.
    const list = lookOf(model).chrome === 'cream' && LISTS.find(name => name === key);
    // While locked, a press on anything but the lock does no more than bring the lock back into
    // view.
    if (model.locked && key !== 'lock') return this.showLock();
    // A press while a list is open closes it or swaps it for another. A picked row closes its list
    // here and is then told below.
    if (model.list || list) this.change({ list: list || '' });
    if (list) return list === 'mode' ? this.tell('modeSheet', undefined) : undefined;
    switch (key) {
      case 'close':
        this.tell('sheetOut', undefined);
        return this.close(true);
      case 'prev':
      case 'next':
        return engine.skip(key);
      case 'seek':
        // The value is a share of the whole: 0.25 of a work of 200 seconds seeks to 50.
        return engine.seek(Number(value) * engine.state().duration);
      case 'line':
        return model.track?.timed && !model.actions.followRead
          ? engine.seek(cuesOf(model)[Number(value)]!.start)
          : this.toggleView();
      case 'view':
        return this.toggleView();
      case 'pinyin':
      case 'translation':
        // `change` writes into this same model, so the next line already tells the new value.
        this.change({ [key]: !model[key] });
        return this.tell('lyricChrome', { [key]: model[key] });
      case 'rotate':
        this.change({ rotated: !model.rotated });
        return this.tell('orient', { rotated: model.rotated });
      case 'lock':
        this.change({ locked: !model.locked });
        this.tell('lock', { locked: model.locked });
        return this.showLock();
      case 'loop':
        return this.tell('loopCycle', undefined);
      case 'queuePick':
        return this.tell(key, { index: Number(value) });
      case 'modePick':
        return this.tell(key, { id: value });
      case 'sleepPick':
        return this.tell(key, { seconds: Number(value) });
      case 'nothing':
        // A tap beside the keys. It has done its work above, where it closes an open list or shows
        // the lock.
        return;
      default:
        this.tell('action', { kind: key });
    }
  }

  /** The classic styles switch by themselves; the immersive ones wait for the page's word. */
  private toggleView(): void {
    const { chrome } = lookOf(this.model);
    if (chrome === 'shell') this.change({ layout: this.model.layout === 'short' ? 'long' : 'short' });
    if (chrome === 'shell' || (chrome === 'immersive' && !this.model.rotated))
      this.tell('lyricViewToggle', undefined);
  }

  /**
   * Calls itself once more with false after 2500 ms if the screen is still locked. That second
   * call starts no timer, and an unlocked screen keeps its lock in view.
   */
  private showLock(shown = true): void {
    const { model } = this;
    this.change({ lockShown: shown });
    this.tell('lockChrome', { locked: model.locked, autoHidden: !shown, layout: layoutOf(model), shown });
    if (shown) this.after('lock', LOCK_SHOWN_MS, () => model.locked && this.showLock(false));
  }

  /** Takes the place of the timer of that name. */
  private after(name: keyof typeof this.timers, ms: number, run: () => void): void {
    const { natives } = this.context;
    natives.clearTimeout(this.timers[name]);
    this.timers[name] = natives.setTimeout(run, ms);
  }

  private tell<Event extends keyof Events>(event: Event, told: Events[Event]): void {
    this.context.tell('LumoraPlayerUi', event, told);
  }
}
