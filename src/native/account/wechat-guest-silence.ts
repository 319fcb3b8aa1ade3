/** Guests in WeChat's own browser hear the one work they were sent. It must not go on behind the login dialog. */
import { probe } from '../../kernel/probe';

export interface WxGuestSilence {
  run(
    player: { pause?(): unknown } | null | undefined,
    isWeChatUa: () => boolean,
    isAppLoggedIn: () => boolean,
  ): void;
}

declare global {
  interface Window {
    LmrWxGuestSilence?: WxGuestSilence;
  }
}

export function installWechatGuestSilence(): void {
  window.LmrWxGuestSilence = {
    run(player, isWeChatUa, isAppLoggedIn) {
      if (!isWeChatUa() || isAppLoggedIn()) return;
      player?.pause?.();
      probe('player-wxshare.silence', { reason: 'other-link', key: 'wx-silence' });
    },
  };
}
