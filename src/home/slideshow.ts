/** New works and moments at the top of the recommend page, one after the other. */
import { neededElement } from '../kernel/element';
import { renewChildren } from '../kernel/renew-children';
import type { Home, Slide } from './home-state';
import { bindTaps } from './recommend-taps';
import { slideElement } from './slide';

export interface Slideshow {
  renderSlideshow(slides: Slide[]): void;
  hasSlides(): boolean;
  startSlideshow(): void;
  stopSlideshow(): void;
}

const SLIDE_MS = 3500;

export function createSlideshow(home: Home): Slideshow {
  const { state } = home;
  const wrapper = neededElement('home-slideshow');
  const host = neededElement('home-slideshow-slides');
  let shown = 0;
  let timer = 0;

  // The index may point past the end, after a renewal with fewer slides or with none; the optional
  // calls then do nothing.
  function turnTo(index: number): void {
    host.children[shown]?.classList.remove('is-active');
    shown = index;
    host.children[shown]?.classList.add('is-active');
  }

  function stopSlideshow(): void {
    clearInterval(timer);
    timer = 0;
  }

  function startSlideshow(): void {
    // Clearing first keeps it to one timer, however often this is called.
    stopSlideshow();
    // The count is fixed for the life of the timer, so whoever changes the slides has to start it
    // anew, as renderSlideshow does. With 3 slides the index runs 0, 1, 2, 0.
    const count = host.children.length;
    if (count < 2) return;
    timer = window.setInterval(() => {
      // Nothing turns while the slides are scrolled out above the window, but the timer runs on.
      const isInSight = host.getBoundingClientRect().bottom > 0;
      if (isInSight) turnTo((shown + 1) % count);
    }, SLIDE_MS);
  }

  bindTaps(host, touched => {
    const { kind, workId, momentId } = touched.closest<HTMLElement>('.home-slide')?.dataset ?? {};
    // The kind decides before the work id does, because a moment's slide can carry both ids.
    if (kind === 'moment') {
      return momentId ? { key: momentId, tap: () => window.switchToMomentDetailPage?.(momentId) } : null;
    }
    return workId ? home.feed.target(workId) : null;
  });

  return {
    renderSlideshow(slides) {
      state.slideshowItems = [...slides];
      // Freshly made slides come without is-active, so the class is taken off the old one before
      // the renewal and given back by turnTo. If that node is still in the page afterwards, it
      // stays on show at its new index; otherwise the first slide is shown.
      const current = host.children[shown];
      current?.classList.remove('is-active');
      renewChildren(host, slides.map(slideElement));
      turnTo(current?.parentElement ? [...host.children].indexOf(current) : 0);
      startSlideshow();
      // Reads the list when it runs, not when it is made, so a reveal that comes late follows the
      // newest slides.
      const reveal = () => {
        wrapper.hidden = state.slideshowItems.length === 0;
      };
      if (!slides.length) reveal();
      else {
        window.LmrHomeLaneHold?.holdFirstPaint('slideshow', reveal);
        window.LmrHomeLaneHold?.markFirstPaint('slideshow');
      }
      home.firstScreen.settle('slide');
    },
    hasSlides: () => host.children.length > 0,
    startSlideshow,
    stopSlideshow,
  };
}
