/** "#" and part of a title find the work that a moment is about. */
import { neededElement } from '../../kernel/element';
import { html, paint } from '../../kernel/html';
import { rowsOf, textOf } from '../../kernel/text/ragged';
import { onAction } from '../moment-parts';
import { type Raw, read } from '../moments-api';
import { onTapOutside, typeInto } from './field-tools';

const PAUSE_MS = 200;
const MOST = 10;

/** Where the "#" stands, when the text before the caret ends in its only "#" and an unbroken keyword. */
export function searchAt(text: string, caret: number): { from: number; to: number; keyword: string } | null {
  const found = /^([^#]*)#([^# \n]*)$/.exec(text.slice(0, caret));
  return found && { from: found[1]!.length, to: caret, keyword: found[2]!.trim() };
}

export interface ChosenWork {
  id: string;
  title: string;
}

export function bindWorkSearch(field: HTMLTextAreaElement, onChange: () => void) {
  const hint = neededElement('publishTextareaHint');
  const dropdown = neededElement('trackSearchDropdown');
  let search: ReturnType<typeof searchAt> = null;
  let results: Raw[] = [];
  /** The last keyword for which there are works. */
  let foundFor = '';
  let chosen: ChosenWork | undefined;
  let timer = 0;
  let asking = new AbortController();

  function cancel(): void {
    clearTimeout(timer);
    asking.abort();
  }

  function setSearch(found: typeof search): void {
    cancel();
    search = found;
    field.classList.toggle('search-mode', found !== null);
    hint.classList.toggle('show', found?.keyword === '');
    // The text before it is there unseen, so the hint stands right after the "#" however the lines wrap.
    hint.firstElementChild!.textContent = found?.keyword === '' ? field.value.slice(0, found.to) : '';
    hint.scrollTop = field.scrollTop;
    if (found?.keyword) timer = window.setTimeout(searchTracks, PAUSE_MS, found.keyword);
    else dropdown.classList.remove('show');
  }

  async function searchTracks(keyword: string): Promise<void> {
    asking = new AbortController();
    const { signal } = asking;
    const answer = await read('get-title-suggestions.php', { keyword, limit: MOST }, signal).catch(
      () => null,
    );
    if (signal.aborted) return;
    results = rowsOf(answer?.['results']);
    if (results.length) foundFor = keyword;
    const rows = results.map(
      ({ title }, at) =>
        html`<button class="track-search-item" type="button" data-do="pick" data-at="${at}">${textOf(title)}</button>`,
    );
    paint(
      dropdown,
      rows.length ? html`${rows}` : html`<div class="track-search-empty">没有找到相关作品</div>`,
    );
    dropdown.classList.toggle('show', answer !== null);
  }

  function show(work?: ChosenWork): void {
    chosen = work;
    neededElement('trackPreviewTitle').textContent = work?.title ?? '';
    neededElement('trackPreview').hidden = !work;
  }

  function choose(work?: Raw): void {
    show(work && { id: textOf(work['id']), title: textOf(work['title']) });
    setSearch(null);
    onChange();
  }

  field.addEventListener('input', () => setSearch(searchAt(field.value, field.selectionStart)));
  onAction(dropdown, {
    pick({ dataset }) {
      if (search) typeInto(field, '', search.from, search.to);
      choose(results[Number(dataset['at'])]);
    },
  });
  onTapOutside([dropdown, field], () => dropdown.classList.remove('show'));
  neededElement('trackPreviewRemove').addEventListener('click', () => choose());
  neededElement('trackBtn').addEventListener('click', () => {
    if (search) setSearch(null);
    else typeInto(field, '#', field.selectionStart, field.selectionStart);
  });

  return {
    chosen: () => chosen,
    show,
    /** Gives the text without a search that was left unfinished. One that has found no work is a part of the text. */
    endSearch(): string {
      const isUnfinished = search && (!search.keyword || search.keyword === foundFor);
      const text = isUnfinished
        ? field.value.slice(0, search!.from) + field.value.slice(search!.to)
        : field.value;
      setSearch(null);
      return text;
    },
  };
}
