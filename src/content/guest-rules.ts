/** Who may play what. Guests hear members' readings, and in WeChat the one work that they were sent. */

import { isMember, viewerLevel } from '../kernel/account';
import { isNativeApp } from '../kernel/native-bridge';
import { onceSignedIn } from '../kernel/once-signed-in';
import { probe } from '../kernel/probe';
import { readText, writeText } from '../kernel/storage/storage';
import { GUEST_PLAYER_KEY } from '../kernel/storage/stored-keys';
import type { WorkTrack } from '../kernel/work';
import { showLinkedWork } from './hub-boot';
import { byId, type Hub } from './hub-box';

export interface GuestRules {
  isAppLoggedIn(): boolean;
  openLogin(): void;
  closeLogin(): void;
  guestMustLogin(work: WorkTrack): boolean;
  /** Opens the login dialog in place of the work. Resolves with false: nothing plays yet. */
  openLoginForOtherWork(work: WorkTrack): Promise<boolean>;
  /** A guest in WeChat has used the player; the next tap elsewhere asks them to sign in. */
  markWxGuestPlayerUsed(): void;
  maybeOpenWxGuestLogin(reason: 'link' | 'close' | 'ended'): void;
  reportAccessDeny(gate: string, fields?: { level?: string; key?: string }): void;
}

const isWeChat = () => /MicroMessenger/i.test(navigator.userAgent);

/**
 * Ids are compared as strings, since the address holds text. The work that the link named goes
 * through showLinkedWork, which can open the full player too; another just plays.
 */
function playOnceSignedIn(hub: Hub, work: WorkTrack): void {
  onceSignedIn(() => {
    const isLinked = new URLSearchParams(location.search).get('id') === String(work.id);
    void (isLinked ? showLinkedWork(hub, work) : hub.playHomeWork(work));
  });
}

/**
 * The hub is still being filled when this runs, so its player and methods are read inside the
 * functions, at the time of the call.
 */
export function guestRules(hub: Hub): GuestRules {
  const silence = () => window.LmrWxGuestSilence?.run(hub.player, isWeChat, isMember);

  return {
    isAppLoggedIn: isMember,
    openLogin: () => window.LumoraLoginModal?.show(),
    closeLogin: () => window.LumoraLoginModal?.hide(),

    // True just when none of three exceptions holds: the work comes from a share, the user is a
    // member, or LumoraAudioAccess lets this id play as a WeChat share.
    guestMustLogin: work =>
      !(work.square_share_id || work.share_id) &&
      !isMember() &&
      !window.LumoraAudioAccess?.isWechatSharePlay(work.id),

    async openLoginForOtherWork(work) {
      silence();
      probe('player-guest.other', { reason: 'guest-login', workId: work.id, key: 'guest-other' });
      hub.openLogin();
      playOnceSignedIn(hub, work);
      return false;
    },

    markWxGuestPlayerUsed() {
      // The third argument must match the one in maybeOpenWxGuestLogin, which looks for this mark.
      if (isWeChat() && !isMember()) writeText(GUEST_PLAYER_KEY, '1', 'session');
    },

    maybeOpenWxGuestLogin(reason) {
      // Callers needn't check who the user is: outside WeChat, for members and before the mark is
      // set, this does nothing.
      if (!isWeChat() || isMember() || readText(GUEST_PLAYER_KEY, '', 'session') !== '1') return;
      silence();
      // With the dialog already open, silence() has still run, but there is no second report or
      // opening.
      if (byId('loginModal')?.classList.contains('show')) return;
      probe('login.wx-guest', { reason, key: reason });
      hub.openLogin();
    },

    // The level is the caller's, else the viewer's, else 'empty'. The fields are spread after key,
    // so a caller can replace that, but before reason, gate and level, which it can't.
    reportAccessDeny(gate, fields = {}) {
      const level = fields.level || viewerLevel() || 'empty';
      probe('access.deny', {
        key: `deny-${gate}`,
        ...fields,
        reason: 'denied',
        gate,
        branch: gate,
        level,
        empty: level === 'empty' ? 1 : 0,
        native: isNativeApp() ? 1 : 0,
      });
    },
  };
}
