import type { ComponentChild } from 'preact';
import type { WorkRowFace } from '../kernel/work-row';

const playMark = () => (
  <span class="work-play-icon" aria-hidden="true">
    ▶
  </span>
);

/** What the button of a `work-row` holds; `end` stands in place of the play mark. */
export function rowFace({ cover, title, meta }: Omit<WorkRowFace, 'end'>, end: ComponentChild = playMark()) {
  return (
    <>
      {cover ? (
        <img key={cover} class="work-thumb lmr-picture" loading="lazy" src={cover} alt="" />
      ) : (
        <span class="work-thumb work-thumb--empty" aria-hidden="true" />
      )}
      <span class="work-main">
        <span class="work-title">{title || '未命名'}</span>
        {meta !== undefined && <span class="work-meta">{meta}</span>}
      </span>
      {end}
    </>
  );
}
