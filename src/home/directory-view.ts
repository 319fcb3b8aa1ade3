/** A directory: names under titles of which one is open at a time, or simply all names. */

import { html, toElement } from '../kernel/html';
import { painted } from '../kernel/painted';
import { renewChildren } from '../kernel/renew-children';
import type { WorkId } from '../kernel/work';
import { nothingHere } from './browse-card';

export interface Named {
  id: WorkId;
  name?: string;
}

export interface Group extends Named {
  items?: Named[];
}

type Open = (id: WorkId) => void;

function chip({ id, name }: Named, open: Open): HTMLElement {
  const made = toElement(
    html`<button class="home-dir-chip" type="button" data-id="${id}">${name?.trim() || '未命名'}</button>`,
  );
  made.addEventListener('click', () => open(id));
  return made;
}

const chips = (items: readonly Named[], open: Open) =>
  items.filter(({ id }) => id).map(item => chip(item, open));

/** Short names first, so that the rows fill well. Returns how many there are. */
export function paintNames(grid: HTMLElement, items: readonly Named[], open: Open): number {
  const lengthOf = ({ name = '' }: Named) => [...name].length;
  const sorted = [...items].sort((one, other) => lengthOf(one) - lengthOf(other));
  const found = chips(sorted, open);
  grid.className = 'home-dir-root home-dir-root--flat';
  renewChildren(grid, found.length ? found : [nothingHere()]);
  return found.length;
}

/** After the page is laid out anew, puts the title to its top. */
async function scrollToTop(title: HTMLElement): Promise<void> {
  const page = title.closest('.home-slider-page')!;
  await painted();
  const distance = title.getBoundingClientRect().top - page.getBoundingClientRect().top;
  page.scrollTo({ top: page.scrollTop + distance, behavior: 'smooth' });
}

function toggle(section: Element, open: boolean): void {
  section.querySelector('.home-dynasty-title')!.setAttribute('aria-expanded', String(open));
  section.querySelector('.home-dynasty-arrow')!.classList.toggle('is-open', open);
  section.querySelector('.home-dynasty-list')!.classList.toggle('is-collapsed', !open);
}

function groupElement({ name, items = [] }: Group, open: Open): HTMLElement {
  const section = toElement(html`
    <section class="home-dynasty-group">
      <button class="home-dynasty-title" type="button">
        ${name}<span class="home-dynasty-arrow"><i class="lmr-i lmr-i-down lmr-i--s" aria-hidden="true"></i></span>
      </button>
      <div class="home-dynasty-list"></div>
    </section>`);
  const title = section.querySelector<HTMLElement>('.home-dynasty-title')!;
  section.querySelector('.home-dynasty-list')!.append(...chips(items, open));
  title.addEventListener('click', () => {
    const opens = title.getAttribute('aria-expanded') === 'false';
    for (const other of section.parentElement!.querySelectorAll('[aria-expanded="true"]')) {
      toggle(other.parentElement!, false);
    }
    toggle(section, opens);
    void scrollToTop(title);
  });
  return section;
}

/** A collection that is nothing but its one entry: its title leads there. Other groups have ids of their own. */
function singleElement({ id, name }: Group, open: Open): HTMLElement {
  const section = toElement(html`
    <section class="home-dynasty-group"><button class="home-dynasty-title" type="button" data-id="${id}">${name}</button></section>`);
  section.querySelector('button')!.addEventListener('click', () => open(id));
  return section;
}

const isSingle = ({ id, items = [] }: Group) => items.length === 1 && String(items[0]!.id) === String(id);

/** The first group is open, or the one that was open before. Returns how many names there are. */
export function paintGroups(
  grid: HTMLElement,
  groups: readonly Group[],
  open: Open,
  areCollections: boolean,
): number {
  const opened = grid.querySelector('[aria-expanded="true"]')?.textContent?.trim();
  const isKept = groups.some(({ name }) => name === opened);
  const sections = groups.flatMap((group, index) => {
    if (!group.items?.length) return [];
    if (areCollections && isSingle(group)) return [singleElement(group, open)];
    const section = groupElement(group, open);
    toggle(section, isKept ? group.name === opened : index === 0);
    return [section];
  });
  grid.className = 'home-dir-root';
  renewChildren(grid, sections.length ? sections : [nothingHere()]);
  return grid.querySelectorAll('.home-dir-chip').length;
}
