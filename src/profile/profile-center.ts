/** What other rooms ask of the profile. Whatever only its pages show comes with their script. */
import { element } from '../kernel/element';
import { toast } from '../kernel/toast';
import { paintUpdateDots } from '../updates/settings/update-dots';
import type { ProfilePages } from './profile-pages';
import { syncAdminVisibility } from './staff/staff-entries';

interface ProfileCenter {
  /** Shows the pencil beside a name that the user hasn't chosen; empty for a guest. */
  paintDefaultNameEdit(username: string): void;
  openSwitchAccounts(): void;
  /** The listening times that the phone keeps. */
  paintCachedStats(): void;
  /** The card as it shows on entering the tab. */
  refreshStats(): Promise<void>;
  /** All numbers of the tab anew. */
  kickNumbers(): Promise<void>;
  /** Shows the staff entries that the level allows; empty for a guest. */
  syncAdminVisibility(level: string): void;
  /** With what was opened from them. */
  closeSettings(): void;
  /** The red dots that tell of an update. */
  paintUpdateDots(fromOpen?: boolean): void;
  showLatestBubble(): void;
}

declare global {
  interface Window {
    LmrProfileCenter?: ProfileCenter;
  }
}

/** Names that the server gives to whoever has chosen none. */
const GIVEN_NAME = /^读书人\d+$/;

export function installProfileCenter(profilePages: () => Promise<ProfilePages>): void {
  /** Without the script the card stays as it is. */
  const onCard = (paint: (pages: ProfilePages) => unknown) =>
    profilePages().then(
      async pages => void (await paint(pages)),
      () => {},
    );

  window.LmrProfileCenter = {
    paintDefaultNameEdit(username) {
      const pencil = element('profile-name-edit');
      if (pencil) pencil.hidden = !GIVEN_NAME.test(username);
    },
    syncAdminVisibility,
    closeSettings: () => void window.LmrLayers!.close('profile-settings'),
    openSwitchAccounts: () => void onCard(pages => pages.openSwitchAccounts()),
    paintCachedStats: () => void onCard(pages => pages.paintKeptDurations()),
    refreshStats: () => onCard(pages => pages.openListeningCard()),
    kickNumbers: () => onCard(pages => pages.kickNumbers()),
    paintUpdateDots,
    showLatestBubble: () => toast('已是最新'),
  };
}
