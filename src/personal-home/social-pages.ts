/** Moments and personal homes share their cards and their dialog, so they are one script. It loads on first use. */
import { onAccountChange } from '../kernel/page-events';
import { confirmDialog, dismissQuestion } from '../moments/confirm-dialog';
import { createMomentDetail } from '../moments/detail/moment-detail';
import { countAccountChanges } from '../moments/moments-api';
import { createMomentsPage } from '../moments/moments-page';
import { createPersonalHome } from './page/home-page';

export interface SocialPages {
  openFeed(): void;
  openMoment(id: string | number): void;
  openHome(userId: number): void;
}

declare global {
  interface Window {
    __lmrSocialPages?: SocialPages;
  }
}

export function installSocialPages(): void {
  // Until now their markup has cost the start nothing.
  for (const template of document.querySelectorAll<HTMLTemplateElement>('template[data-social-page]')) {
    template.replaceWith(template.content);
  }
  countAccountChanges();
  onAccountChange(dismissQuestion);
  window.LmrMomentsDoor!.register('moments.confirm', confirmDialog);
  let loadFeed: (() => void) | undefined;
  window.__lmrSocialPages = {
    openFeed: () => (loadFeed ??= createMomentsPage())(),
    openMoment: createMomentDetail(),
    openHome: createPersonalHome(),
  };
}
