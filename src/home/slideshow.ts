/** New works and moments at the top of the recommend page, one after the other. */
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { renewChildren } from '../kernel/renew-children';
import { coverSource, type WorkTrack } from '../kernel/work';
import { type Home, isWork, type Slide } from './home-state';
import { bindTaps } from './recommend-taps';

export interface Slideshow {
  renderSlideshow(slides: Slide[]): void;
  hasSlides(): boolean;
  startSlideshow(): void;
  stopSlideshow(): void;
}

const SLIDE_MS = 3500;
const NOBODY = '佚名';

/** Who wrote it and what it is called. */
export function titleOfWork({ title = '', artist = '', full_title = '' }: Partial<WorkTrack>): string {
  const piece = title.trim().replace(/^《+|》+$/g, '');
  const author = artist.trim();
  if (author && author !== NOBODY && piece) return `${author} 《${piece}》`;
  return full_title.trim() || piece || author || '未命名';
}

function slideElement(slide: Slide): HTMLElement {
  const [title, text] = isWork(slide)
    ? [titleOfWork(slide), slide.rec_text || slide.genre_name]
    : [slide.title?.trim() || '动态', slide.rec_text];
  const made = toElement(html`
    <button class="home-slide" type="button">
      ${slide.cover_url && html`<img src="${coverSource(slide.cover_url)}" alt="">`}
      <div class="home-slide-caption"><h3>${title}</h3>${text && html`<p>${text}</p>`}</div>
    </button>`);
  const workId = isWork(slide) ? slide.id : slide.work_id;
  const momentId = isWork(slide) ? undefined : (slide.moment_id ?? slide.id);
  made.dataset['kind'] = isWork(slide) ? 'work' : 'moment';
  if (workId) made.dataset['workId'] = String(workId);
  if (momentId) made.dataset['momentId'] = String(momentId);
  return made;
}

export function createSlideshow(home: Home): Slideshow {
  const { state } = home;
  const wrapper = neededElement('home-slideshow');
  const host = neededElement('home-slideshow-slides');
  let shown = 0;
  let timer = 0;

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
    stopSlideshow();
    const count = host.children.length;
    if (count < 2) return;
    timer = window.setInterval(() => {
      const isInSight = host.getBoundingClientRect().bottom > 0;
      if (isInSight) turnTo((shown + 1) % count);
    }, SLIDE_MS);
  }

  bindTaps(host, touched => {
    const { kind, workId, momentId } = touched.closest<HTMLElement>('.home-slide')?.dataset ?? {};
    if (kind === 'moment') {
      return momentId ? { key: momentId, tap: () => window.switchToMomentDetailPage?.(momentId) } : null;
    }
    return workId ? home.feed.target(workId) : null;
  });

  return {
    renderSlideshow(slides) {
      state.slideshowItems = [...slides];
      const current = host.children[shown];
      current?.classList.remove('is-active');
      renewChildren(host, slides.map(slideElement));
      turnTo(current?.parentElement ? [...host.children].indexOf(current) : 0);
      startSlideshow();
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
