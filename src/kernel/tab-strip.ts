/** Keeps the active tab in the middle of a strip that is wider than the screen. */
export interface TabStrip {
  /** Makes the tab at that place the only active one, and scrolls it into view. */
  paint(tabs: Element | null | undefined, index: number): void;
  intoView(tabs: Element | null | undefined): void;
}

declare global {
  interface Window {
    LmrMiniTabScroll?: TabStrip;
  }
}

const TAB = ':is(.mini-queue-tab, [data-extras-tab])';

export const tabStrip: TabStrip = {
  paint(tabs, index) {
    tabs?.querySelectorAll(TAB).forEach((tab, i) => {
      tab.classList.toggle('is-active', i === index);
      tab.setAttribute('aria-selected', String(i === index));
    });
    tabStrip.intoView(tabs);
  },
  intoView(tabs) {
    const active = tabs?.querySelector<HTMLElement>(`${TAB}.is-active`);
    // The browser keeps the position within what can be scrolled.
    if (tabs && active) tabs.scrollLeft = active.offsetLeft - (tabs.clientWidth - active.offsetWidth) / 2;
  },
};

export function installTabStrip(): void {
  window.LmrMiniTabScroll = tabStrip;
}
