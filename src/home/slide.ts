/*
 * Builds the button for one slide, from a work or from a moment. The ids and the kind go into its
 * dataset, from which the slideshow later reads what a tap has touched.
 */
import { html, toElement } from '../kernel/html';
import { marksKept } from '../kernel/text/marks-kept';
import { coverSource, type WorkTrack } from '../kernel/work';
import { isWork, type Slide } from './home-state';

const NOBODY = '佚名';

/** Who wrote it and what it is called. */
function titleOfWork({ title = '', artist = '', full_title = '' }: Partial<WorkTrack>): string {
  // Outer marks come off first, so 《静夜思》 does not end up as 《《静夜思》》 below.
  const piece = title.trim().replace(/^《+|》+$/g, '');
  const author = artist.trim();
  // An author of 佚名 is not put before the title; full_title is then tried before the bare title.
  if (author && author !== NOBODY && piece) return `${author} 《${piece}》`;
  return full_title.trim() || piece || author || '未命名';
}

export function slideElement(slide: Slide): HTMLElement {
  const [title, text] = isWork(slide)
    ? [titleOfWork(slide), slide.rec_text || slide.genre_name]
    : [slide.title?.trim() || '动态', slide.rec_text];
  const made = toElement(html`
    <button class="home-slide" type="button">
      ${slide.cover_url && html`<img class="lmr-picture" src="${coverSource(slide.cover_url)}" alt="">`}
      <div class="home-slide-caption"><h3>${marksKept(title)}</h3>${text && html`<p>${marksKept(text)}</p>`}</div>
    </button>`);
  const workId = isWork(slide) ? slide.id : slide.work_id;
  // A moment without moment_id goes by its own id. It can carry a work id as well, so a reader of
  // the dataset has to look at the kind first.
  const momentId = isWork(slide) ? undefined : (slide.moment_id ?? slide.id);
  made.dataset['kind'] = isWork(slide) ? 'work' : 'moment';
  if (workId) made.dataset['workId'] = String(workId);
  if (momentId) made.dataset['momentId'] = String(momentId);
  return made;
}
