/** Stops the playback after a time that the user picks. A reload of the page doesn't lose it. */
import { readNumber, readText, removeStored, writeText } from '../../kernel/storage/storage';
import { throwLater } from '../../kernel/throw-later';
import type { PlayerCore } from '../core/player-core';
import { lateSheet } from './late-sheets';

/**
 * What listeners are told. While the timer is off the clock is empty, so it can be shown without
 * asking `active` first.
 */
export interface SleepTimerState {
  active: boolean;
  remainingSec: number;
  /** "29:59", empty while the timer is off. */
  clock: string;
  /** "off", minutes as text, or "custom". */
  optionId: string;
}

export interface SleepTimer {
  /** The key that opens the menu and shows the time left. */
  bindUi(elements: { btnEl: HTMLElement }): void;
  show(): void;
  hide(): void;
  toggle(): void;
  isOpen(): boolean;
  /** From now on; 0 turns the timer off. */
  setSeconds(seconds: number, id?: string, options?: { toast?: boolean }): void;
  /**
   * Turns the timer off quietly: the menu stays as it is and there is no toast, unlike with
   * setSeconds(0).
   */
  clear(): void;
  isActive(): boolean;
  remainingSec(): number;
  onChange(listener: (state: SleepTimerState) => void): void;
}

interface SleepTimerOptions {
  core: PlayerCore;
  onToast(text: string): void;
}

declare global {
  interface Window {
    LmrSleepTimer?: {
      create(options: SleepTimerOptions): SleepTimer;
      formatRemain(seconds: number): string;
      active?: SleepTimer;
    };
  }
}

/**
 * Holds the end as a moment in milliseconds, not as time left, so the time that a reload takes
 * counts too. It lies in the session storage and is removed when the timer goes off.
 */
const ENDS_AT = 'lumora_sleep_ends_at_v1';
const OPTION = 'lumora_sleep_option_v1';
const LAYER = 'sleep-timer';
/** Goes together with the player's own stop at the end of the work. */
const WITH_WORK_END = 'end';

/** "1:02:05" from an hour up, below it "2:05". */
export function formatRemain(seconds: number): string {
  // NaN becomes 0 and negative input is raised to 0. 3725 gives 1 hour, 2 minutes from the
  // remaining 125 s and 5 s, hence "1:02:05".
  const whole = Math.max(0, Math.floor(seconds || 0));
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor((whole % 3600) / 60);
  const rest = String(whole % 60).padStart(2, '0');
  return hours ? `${hours}:${String(minutes).padStart(2, '0')}:${rest}` : `${minutes}:${rest}`;
}

function promiseOf(seconds: number): string {
  const minutes = Math.round(seconds / 60);
  // The clock takes over when the rounded minutes are below 1 or reach 60. 1800 s reads as 30
  // minutes, while 3570 s rounds to 60 and is told as 59:30.
  const spoken = minutes >= 1 && minutes < 60 ? `${minutes} 分钟` : `${formatRemain(seconds)} `;
  return `将在 ${spoken}后停止播放`;
}

function paintButton(button: HTMLElement, { active, clock }: SleepTimerState): void {
  const label = active ? `定时剩余 ${clock}` : '睡眠定时';
  button.classList.toggle('is-on', active);
  button.setAttribute('aria-pressed', String(active));
  button.setAttribute('aria-label', label);
  button.title = label;
  const countdown = button.querySelector<HTMLElement>('.full-sleep-countdown')!;
  button.querySelector<HTMLElement>('.full-sleep-icon')!.hidden = active;
  countdown.hidden = !active;
  countdown.textContent = clock;
}

function createSleepTimer({ core, onToast }: SleepTimerOptions): SleepTimer {
  const listeners: ((state: SleepTimerState) => void)[] = [];
  // 0 means off. Once the moment has passed but nobody has looked yet, this is still set although
  // isActive() is already false; expireWhenDue() closes that gap.
  let endsAt = 0;
  let optionId = 'off';
  let tick = 0;

  const isActive = () => endsAt > Date.now();
  // Rounded up, so the last second reads 0:01 until it is over and 0 appears no sooner than the
  // end itself.
  const remainingSec = () => Math.max(0, Math.ceil((endsAt - Date.now()) / 1000));

  function stateNow(): SleepTimerState {
    const active = isActive();
    return {
      active,
      remainingSec: remainingSec(),
      clock: active ? formatRemain(remainingSec()) : '',
      optionId,
    };
  }

  function notify(): void {
    for (const listener of listeners) {
      try {
        // The state is worked out anew for each listener, and one that throws doesn't keep the
        // others from hearing it.
        listener(stateNow());
      } catch (error) {
        throwLater(error);
      }
    }
  }

  // The one place that changes the end and the option, in memory and in the session storage alike,
  // and that starts or stops the tick. An `at` of 0 disarms.
  function arm(at: number, id: string): void {
    endsAt = at;
    optionId = id;
    if (at) writeText(ENDS_AT, String(at), 'session');
    else removeStored(ENDS_AT, 'session');
    writeText(OPTION, id, 'session');
    // The old interval goes first, or setting a new time while one runs would leave two ticking.
    clearInterval(tick);
    if (at) tick = window.setInterval(onTick, 1000);
  }

  function onTick(): void {
    expireWhenDue();
    // If the end was due, expire() has already notified and set the end to 0, so a second notice
    // is left out.
    if (endsAt) notify();
  }

  function expireWhenDue(): void {
    // Compares moments instead of counting ticks, so a tick that comes late, or an event in its
    // stead, still decides rightly.
    if (endsAt && Date.now() >= endsAt) expire();
  }

  function expire(): void {
    if (!endsAt) return;
    // Disarmed before anything is stopped: whatever the pause sets off may lead back here, and the
    // check above then finds 0 and returns. That keeps it to one pause and one toast.
    arm(0, 'off');
    void core.pause('timer');
    window.LmrVideoPager?.press('pause');
    window.LumoraNativeApp?.stopAmbient().catch(() => {});
    core.clearStopAfterCurrent();
    notify();
    hide();
    onToast('已停止播放');
  }

  function clear(): void {
    arm(0, 'off');
    core.clearStopAfterCurrent();
    notify();
  }

  function stop(): void {
    clear();
    hide();
    onToast('已关闭定时');
  }

  function setSeconds(given: number, id = '', { toast = true } = {}): void {
    // Fractions go up to a full second. What isn't a number becomes 0 and, like a negative value,
    // turns the timer off.
    const seconds = Math.ceil(Number(given) || 0);
    if (seconds <= 0) return stop();
    // A time picked by the clock replaces the player's stop at the end of the work. With the id
    // "end" the two belong together, so that stop is left standing.
    if (id !== WITH_WORK_END) core.clearStopAfterCurrent();
    arm(Date.now() + seconds * 1000, id || 'custom');
    notify();
    hide();
    if (toast) onToast(promiseOf(seconds));
  }

  function restore(): void {
    // An end still ahead is armed again with its option. One that has passed is cleared and the
    // player paused, without a toast. With 0 nothing was set and nothing happens.
    const at = readNumber(ENDS_AT, 0, 'session');
    if (at > Date.now()) arm(at, readText(OPTION, 'off', 'session'));
    else if (at > 0) {
      arm(0, 'off');
      void core.pause('timer');
    }
  }

  const menu = lateSheet(sheets => sheets.createSleepMenu({ layer: LAYER, isActive, setSeconds, stop }));
  const show = () => menu.use(made => made.show());
  const hide = () => void window.LmrLayers!.close(LAYER);
  const isOpen = () => window.LmrLayers!.isOpen(LAYER);
  const toggle = () => (isOpen() ? hide() : show());

  // Playback events check the end as well, since they may arrive when the interval doesn't.
  core.on('timeupdate', expireWhenDue);
  // A page that has slept may hear of an end before its own timers run.
  core.on('ended', expireWhenDue);
  // This one goes straight to expire() and doesn't look at the clock; with no timer set it does
  // nothing.
  core.on('sleephalt', expire);
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) expireWhenDue();
  });
  restore();

  return {
    bindUi({ btnEl }) {
      btnEl.addEventListener('click', toggle);
      listeners.push(state => paintButton(btnEl, state));
      // Paints the button at once. restore() ran before anybody could listen, so a countdown taken
      // up after a reload would otherwise show only at the next tick.
      notify();
    },
    show,
    hide,
    isOpen,
    toggle,
    setSeconds,
    clear,
    isActive,
    remainingSec,
    onChange: listener => void listeners.push(listener),
  };
}

export function installSleepTimer(): void {
  const facade: NonNullable<Window['LmrSleepTimer']> = {
    create(options) {
      // The timer made last is the one that others find as `active`.
      facade.active = createSleepTimer(options);
      return facade.active;
    },
    formatRemain,
  };
  window.LmrSleepTimer = facade;
}
