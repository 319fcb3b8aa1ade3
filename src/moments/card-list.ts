/** The cards of the feed or of a personal home. A moment that stays keeps its card, and what the user does there. */
import { placeChildren } from '../kernel/renew-children';
import { holdStill, scrollerOf } from './hold-still';
import { cardsOf, momentCard } from './moment-card';
import { paintNote } from './moment-parts';
import type { Moment } from './moments-api';

const isWrittenUnder = (card: Element) => {
  const field = card.querySelector<HTMLInputElement>('.comments-section:not([hidden]) input');
  return field !== null && (field.value !== '' || field === document.activeElement);
};

export function createCardList(host: HTMLElement, place: 'list' | 'home') {
  /** Those that the server has named since it was last asked for the top of the list. */
  const named = new Map<number, Element>();

  const shown = () => [...host.querySelectorAll<HTMLElement>(':scope > article')];
  const isNamed = (card: HTMLElement) => named.get(Number(card.dataset['momentId'])) === card;

  /** Under a finger. If it moved away, the tap would hit another card. */
  let touched: Element | null = null;
  host.addEventListener('pointerdown', ({ target }) => {
    touched = (target as Element).closest('article');
  });
  for (const event of ['pointerup', 'pointercancel']) addEventListener(event, () => (touched = null));

  let isRenewed = false;

  return {
    /** The server names them anew. */
    restart(): void {
      named.clear();
      isRenewed = true;
    },

    /** `askedAt` tells when the page asked for it. */
    name(moment: Moment, askedAt: number): void {
      const old = cardsOf(moment.id).find(({ element }) => host.contains(element));
      if (old) old.renew(moment, askedAt);
      else if (named.has(moment.id)) return;
      named.set(moment.id, (old ?? momentCard(moment, place)).element);
    },

    /**
     * A card that was not named is gone when a named one follows it, or when the list is whole. Otherwise it belongs
     * to a page that has yet to be asked for. Where somebody writes, the server will say so when they send it.
     */
    paint(isWhole: boolean): void {
      const next = [...named.values()];
      let mayFollow = !isWhole;
      let at = next.length;
      for (const card of shown().reverse()) {
        if (isNamed(card)) {
          mayFollow = false;
          at = next.indexOf(card);
        } else if (mayFollow || isWrittenUnder(card)) next.splice(at, 0, card);
      }
      const inHand = [touched, document.querySelector('input:focus, textarea:focus')];
      // At the very top people look for what is new, and further pages only come below.
      const read = isRenewed && scrollerOf(host).scrollTop > 0 ? shown() : [];
      holdStill([...inHand, ...read], () => placeChildren(host, next));
      isRenewed = false;
      if (isWhole && !next.length)
        paintNote(host, '暂无动态', place === 'home' ? 'empty empty-state' : undefined);
    },

    isWrittenIn: () => shown().some(isWrittenUnder),

    /** The first card of the pages that have yet to be asked for. */
    unnamed: () => shown().filter(isNamed).at(-1)?.nextElementSibling,
  };
}
