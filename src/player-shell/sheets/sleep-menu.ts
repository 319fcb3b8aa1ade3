/** Where the user picks how long it goes on playing: a menu of times, and two wheels for one of their own. */

import { html, toElement } from '../../kernel/html';
import { runChecks } from '../../kernel/self-check';
import { clearPlayer } from './over-player';
import { WHEEL_CHECKS } from './sheet-checks';
import { openSlidingSheet, SLIDE_MS } from './sliding-sheet';
import { createTimeWheel } from './time-wheel';

interface Timer {
  /** The name of the menu among the layers. */
  layer: string;
  isActive(): boolean;
  /**
   * The id is the preset's minutes as text, such as '30', or 'custom' for a time from the wheels.
   */
  setSeconds(seconds: number, id: string): void;
  /** Turns the timer off, and says so. */
  stop(): void;
}

const PRESET_MINUTES = [10, 15, 30, 60, 90];
const HOURS = Array.from({ length: 24 }, (_, hour) => hour);
/**
 * Gives 0, 1, 5, 10 and so on in fives up to 55. With 23 hours the longest choice is 86100
 * seconds.
 */
const MINUTES = [0, 1, ...Array.from({ length: 11 }, (_, step) => 5 + 5 * step)];
/**
 * Has to be one of `MINUTES`, since the minute wheel is turned to it and then checked against it.
 */
const FIRST_MINUTES = 30;

function buildMenu(): HTMLElement {
  return toElement(html`
    <div id="sleep-timer-menu" class="sleep-timer-menu" role="dialog" aria-label="定时停止播放">
      <div class="sleep-timer-title">定时停止播放</div>
      <div class="sleep-timer-options-list">
        ${PRESET_MINUTES.map(
          minutes => html`
            <button class="sleep-timer-option" type="button" data-minutes="${minutes}">${minutes}分钟</button>`,
        )}
        <button class="sleep-timer-option" type="button" data-act="custom">自定义</button>
        <button id="stop-timer-option" class="sleep-timer-option sleep-timer-option--stop" type="button" data-act="stop">停止计时</button>
        <button class="sleep-timer-option sleep-timer-option--close" type="button" data-act="close">关闭</button>
      </div>
    </div>`);
}

function buildPicker(): HTMLElement {
  return toElement(html`
    <div id="sleep-timer-custom-picker" class="sleep-timer-custom-picker" role="dialog" aria-label="自定义时间">
      <div class="sleep-timer-custom-header"><div class="sleep-timer-title">自定义时间</div></div>
      <div class="sleep-timer-custom-body"></div>
      <div class="sleep-timer-custom-footer">
        <button class="sleep-timer-option sleep-timer-option--footer" type="button" data-act="cancel">取消</button>
        <button class="sleep-timer-option sleep-timer-option--footer" type="button" data-act="confirm">确认</button>
      </div>
    </div>`);
}

/**
 * Menu and picker are built once and used for each opening, so what an earlier opening changed in
 * them has to be set again.
 */
export function createSleepMenu(timer: Timer): { show(): void } {
  const menuElement = buildMenu();
  // Held here because `openMenu` may take the row out of the menu, where a later search wouldn't
  // find it.
  const stopRow = menuElement.querySelector('#stop-timer-option')!;
  const closeRow = menuElement.querySelector('[data-act="close"]')!;
  const pickerElement = buildPicker();
  const hours = createTimeWheel('hour', '小时', HOURS);
  const minutes = createTimeWheel('minute', '分钟', MINUTES);
  pickerElement.querySelector('.sleep-timer-custom-body')!.append(hours.element, minutes.element);

  function openMenu(wait?: number): void {
    // `before` moves a row that is already there, so opening again makes no second one, and
    // `remove` does nothing to a row that is out.
    if (timer.isActive()) closeRow.before(stopRow);
    else stopRow.remove();
    openSlidingSheet(timer.layer, menuElement, wait);
  }

  function openPicker(wait: number): void {
    openSlidingSheet(timer.layer, pickerElement, wait, turnWheels);
  }

  function turnWheels(): void {
    hours.turnTo(0);
    minutes.turnTo(FIRST_MINUTES);
    // The wheels are passed as functions, not numbers, so the check reads where they stand when it
    // runs.
    const wheels = { picker: pickerElement, wanted: FIRST_MINUTES, hour: hours.value, minute: minutes.value };
    void runChecks(WHEEL_CHECKS, wheels, () => pickerElement.classList.contains('is-open'));
  }

  /** One sheet slides out before the next slides in. */
  function swap(open: (wait: number) => void): void {
    // Menu and picker share one layer name, so the first is closed before the other opens under
    // it. The wait leaves time for the slide out.
    window.LmrLayers!.close(timer.layer, 'replaced');
    open(SLIDE_MS);
  }

  menuElement.addEventListener('click', ({ target }) => {
    // Only the tapped element itself is asked. A tap on the title or between the buttons carries
    // neither value and does nothing.
    const { minutes: preset, act } = (target as HTMLElement).dataset;
    // A tap on 30 sets 1800 seconds with the id '30'.
    if (preset) timer.setSeconds(Number(preset) * 60, preset);
    else if (act === 'custom') swap(openPicker);
    else if (act === 'stop') timer.stop();
    else if (act === 'close') window.LmrLayers!.close(timer.layer);
  });
  pickerElement.addEventListener('click', ({ target }) => {
    const { act } = (target as HTMLElement).dataset;
    // One hour and 30 minutes make 5400. Confirming with both wheels on 0 does nothing, and the
    // picker stays; cancelling leads back to the menu.
    const seconds = hours.value() * 3600 + minutes.value() * 60;
    if (act === 'cancel') swap(openMenu);
    else if (act === 'confirm' && seconds > 0) timer.setSeconds(seconds, 'custom');
  });

  return {
    show() {
      // Comes first because 'sleep-timer' is among the layers it closes: a menu opened before
      // under that name would go at once.
      clearPlayer();
      openMenu();
    },
  };
}
