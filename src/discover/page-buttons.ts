import { neededElement } from '../kernel/element';

interface Place {
  page: number;
  totalPages: number;
  loading?: boolean;
}

/** "上一页", "第 2 / 5 页", "下一页". Gives the function that paints them. */
export function bindPageButtons(
  ids: { prev: string; label: string; next: string },
  load: (page: number) => unknown,
): (place: Place) => void {
  const prev = neededElement<HTMLButtonElement>(ids.prev);
  const next = neededElement<HTMLButtonElement>(ids.next);
  let shown = 1;
  prev.addEventListener('click', () => load(shown - 1));
  next.addEventListener('click', () => load(shown + 1));
  return ({ page, totalPages, loading = false }) => {
    shown = page;
    neededElement(ids.label).textContent = `第 ${page} / ${totalPages} 页`;
    prev.disabled = loading || page <= 1;
    next.disabled = loading || page >= totalPages;
  };
}

/** The line that says what a list is doing. Hidden while there is nothing to say. */
export function setStatus(id: string, text: string, isError = false): void {
  const line = neededElement(id);
  line.textContent = text;
  line.hidden = !text;
  line.classList.toggle('is-error', isError);
}
