/** The card on the profile tab that says who is signed in. */
import { isMember, viewer } from '../kernel/account';
import { pause } from '../kernel/pause';
import type { UserRecord } from '../kernel/user';
import { byId, type Hub } from './hub-box';

export interface ProfileHeader {
  applyProfileView(loggedIn: boolean, user?: Partial<UserRecord>): void;
  /** Asks who the user is and paints it. Never rejects. */
  refreshProfile(force?: boolean): Promise<void>;
}

const RETRY_MS = 300;
const MOST_RETRIES = 2;
const MEMBERS_ONLY = [
  'profile-user',
  'btn-settings-account',
  'btn-settings-privacy',
  'btn-switch-account',
  'btn-logout',
];
const LEVEL_CLASSES: Record<string, string> = {
  站长: 'level-owner',
  管理员: 'level-admin',
  编辑: 'level-editor',
};

/** The whole character, also where it takes two units. */
const firstLetter = (name: string) => [...name][0] ?? '';

function show(id: string, shown: boolean): void {
  const element = byId(id);
  if (element) element.hidden = !shown;
}

function write(id: string, text: string): void {
  const element = byId(id);
  if (element) element.textContent = text;
}

function paintLevel(level: string): void {
  const badge = byId('profile-level');
  if (!badge) return;
  badge.textContent = level;
  // Replaces the whole class list, so no colour of an earlier level stays behind. A level outside
  // the table that contains 推荐官 looks like an editor's; any other, such as 会员, gets level-vip.
  badge.className = `user-level ${LEVEL_CLASSES[level] ?? (level.includes('推荐官') ? 'level-editor' : 'level-vip')}`;
}

/** The letter stands in wherever there is no picture, or none that loads. */
function paintAvatar(letter: string, raw = ''): void {
  const image = byId<HTMLImageElement>('profile-avatar-img');
  const showImage = (shown: boolean) => {
    show('profile-avatar-img', shown);
    show('profile-avatar-user', !shown);
  };
  write('profile-avatar-user', letter);
  showImage(Boolean(raw && image));
  if (!image || !raw) return;
  // Set before the source, so that a failure to load finds its handler. Assigning the property
  // also replaces the handler of the paint before.
  image.onerror = () => showImage(false);
  image.src = window.LmrSocialAvatar!(raw);
}

export function profileHeader(hub: Hub): ProfileHeader {
  // Shared by all refreshes of this header, so overlapping ones count together.
  let retries = 0;
  let showsMember = false;

  // Every part is set for both cases, so the same call can turn a member's card into a guest's and
  // back. Fields left out of the user fall back to general words: the name goes from nickname to
  // username to 用户.
  function applyProfileView(loggedIn: boolean, user: Partial<UserRecord> = {}): void {
    // A guest has become a member. One who was a member before may be signing in as another.
    if (loggedIn && !showsMember) hub.closeLogin();
    // Only after the test above, which needs to know what the card showed before this call.
    showsMember = loggedIn;
    const video = document.querySelector<HTMLElement>('[data-home-page="video"]');
    if (video) video.hidden = !loggedIn;
    window.LmrHomeShell?.syncVideoTabPages?.();
    for (const id of ['profile-guest', 'btn-login-open']) show(id, !loggedIn);
    for (const id of MEMBERS_ONLY) show(id, loggedIn);
    // The moments tab is for members, so a guest can't be left standing on it.
    if (!loggedIn && hub.state.tab === 'moments') void hub.switchTab('home');

    const name = loggedIn ? user.nickname || user.username || '用户' : '游客';
    const level = (loggedIn && user.level) || '会员';
    write('profile-name', name);
    paintLevel(level.trim());
    paintAvatar(loggedIn ? firstLetter(name) : '访', loggedIn ? user.avatar_url || user.avatar : '');
    write('profile-promoter-title', user.promoter_title?.trim() || '推荐官');
    show('profile-promoter-title', loggedIn && Boolean(user.is_promoter));
    window.LmrProfileCenter?.paintDefaultNameEdit((loggedIn && user.username) || '');
    window.LmrProfileCenter?.syncAdminVisibility(loggedIn ? level : '');
  }

  async function refreshProfile(force = false): Promise<void> {
    try {
      const answer = await window.LumoraNativeApp!.bootstrap(force);
      // Not knowing who the user is says nothing about them: the card keeps what it shows.
      if (answer?.unknown && !(await isKnownLater())) return hub.refreshUserWorksPanels();
      // Read only now, after bootstrap has answered, so that the card shows the account as it
      // stands then.
      applyProfileView(isMember(), viewer());
      hub.refreshUserWorksPanels();
      void window.LumoraAppBuildInfo?.refresh();
      window.LmrProfileCenter?.paintUpdateDots();
      if (!byId('panel-profile')?.hidden) await window.LmrProfileCenter?.kickNumbers();
    } catch (error) {
      console.warn('The profile was not refreshed', error);
      // The lists are repainted on failure too, and since the error ends here, callers may leave
      // the promise unawaited.
      hub.refreshUserWorksPanels();
    }
  }

  // Asks once more after a pause and tells whether the user is known now. A lone call waits 300
  // ms. The count climbs only when calls overlap or an earlier one threw: the second then waits
  // 600 ms, and a third gives up at once and sets the count back to 0.
  async function isKnownLater(): Promise<boolean> {
    if (++retries > MOST_RETRIES) {
      retries = 0;
      return false;
    }
    await pause(RETRY_MS * retries);
    const answer = await window.LumoraNativeApp!.bootstrap(true);
    // Back to 0 whatever the answer was, so the next refresh starts with the short pause again.
    retries = 0;
    return Boolean(answer && !answer.unknown);
  }

  return { applyProfileView, refreshProfile };
}
