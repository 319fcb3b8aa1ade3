/*
 * Builds a scrollable column of numbers and derives the choice from its scroll position; no chosen
 * value is stored. Scrolling marks the nearest option, a tap scrolls to the tapped one and so
 * leads to the same marking, and value() works out the nearest option again when asked. All of it
 * rests on laid-out offsets.
 */
import { html, toElement } from '../../kernel/html';

/** A column of numbers; the one that stands in the middle counts. */
export interface TimeWheel {
  readonly element: HTMLElement;
  value(): number;
  /** Only while the wheel is on screen. */
  turnTo(value: number): void;
}

export function createTimeWheel(kind: 'hour' | 'minute', unit: string, values: number[]): TimeWheel {
  const element = toElement(html`
    <div class="sleep-timer-picker-col">
      <div class="sleep-timer-picker-label">${unit}</div>
      <div class="sleep-timer-scroll sleep-timer-scroll--${kind}" role="group" aria-label="${unit}" tabindex="0">
        ${values.map(value => html`<div class="sleep-timer-time-option" data-value="${value}">${value}${unit}</div>`)}
      </div>
    </div>`);
  const scroller = element.querySelector<HTMLElement>('.sleep-timer-scroll')!;
  const options = [...scroller.children] as HTMLElement[];

  /** Where the wheel must stand to have the option in its middle. */
  const placeOf = (option: HTMLElement) => option.offsetTop - options[0]!.offsetTop;

  function centred(): HTMLElement {
    const distance = (option: HTMLElement) => Math.abs(placeOf(option) - scroller.scrollTop);
    // The comparison is strict, so a tie goes to the earlier option. With options 40 px apart and
    // the wheel at 60, the second and the third are both 20 away and the second counts.
    return options.reduce((nearest, option) => (distance(option) < distance(nearest) ? option : nearest));
  }

  function mark(): void {
    const chosen = centred();
    for (const option of options) option.classList.toggle('is-selected', option === chosen);
  }

  scroller.addEventListener('scroll', mark, { passive: true });
  scroller.addEventListener('click', ({ target }) => {
    const option = (target as Element).closest<HTMLElement>('.sleep-timer-time-option');
    if (option) scroller.scrollTo({ top: placeOf(option), behavior: 'smooth' });
  });

  return {
    element,
    value: () => Number(centred().dataset['value']),
    turnTo(value) {
      // The value must be one of `values`; for another one indexOf gives -1 and there is no option
      // to measure.
      scroller.scrollTop = placeOf(options[values.indexOf(value)]!);
      // Marked at once, because the scroll event comes later, and not at all if the wheel already
      // stood there.
      mark();
    },
  };
}
