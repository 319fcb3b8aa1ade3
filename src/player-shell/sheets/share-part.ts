/** The sheet from which a work goes on to others: a playlist, the moments, a link, WeChat. */
import { isNativeApp } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { reportSheet } from '../full/open-probes';
import { heldId, setDim } from '../full/page-gates';
import type { PageParts, PageState } from '../full/page-state';
import { shareToMoments } from './share-to-moments';

export interface SharePart {
  openShare(): void;
  /** Without giving the screen back to the phone's own player page. */
  hideShareNow(): void;
  hideShareUi(): void;
  closeShare(): void;
  /** A choice of the sheet. */
  pickShare(act: string): void;
}

const BACK_KEY = 'player-share';
const APP_ONLY = ['wechat', 'moments'];

/**
 * The work isn't kept from the opening: `workId()` asks the core anew each time, so a choice goes
 * by what is held when it is tapped.
 */
export function createSharePart(state: PageState, parts: PageParts): SharePart {
  const { els, onToast } = state;
  const sheet = els.shareSheet;
  const stack = () => window.LmrOverlayStack!;
  const app = () => window.LumoraNativeApp!;
  const workId = () => heldId(state.core);

  function openShare(): void {
    // The user is told, but the sheet still opens. The choices therefore have to cope with an
    // empty id themselves.
    if (!workId()) onToast('暂无作品');
    parts.comments.hideCommentsNow();
    parts.playlist.hidePlaylistNow();
    parts.study.hideStudyNow();
    parts.follow.hideFollowRecNow();
    for (const act of APP_ONLY) {
      // Set at each opening. Both buttons have to be in the markup, or the `!` lets this throw
      // before the sheet shows.
      sheet.querySelector<HTMLElement>(`[data-act="${act}"]`)!.hidden = !isNativeApp();
    }
    show(true);
    stack().push(BACK_KEY, hideShareUi);
    reportSheet('player.share.open', sheet, 'share');
  }

  // The three belong together: what is seen, what a screen reader is told, and the dimmed page
  // behind.
  function show(on: boolean): void {
    sheet.hidden = !on;
    sheet.setAttribute('aria-hidden', String(!on));
    setDim(els, on);
  }

  function hideShareNow(): void {
    show(false);
    stack().detach(BACK_KEY);
  }

  // This is what the stack gets as the way to close the sheet. It differs from `hideShareNow` by
  // the call to the app, which is skipped where the app doesn't have it.
  function hideShareUi(): void {
    hideShareNow();
    app().scheduleReleaseNativePlayerSheet?.();
  }

  // An entry on the stack is closed through the stack; `hideShareUi` is called directly just when
  // there is none.
  function closeShare(): void {
    if (stack().contains(BACK_KEY)) stack().closeTop(false);
    else hideShareUi();
  }

  async function copyLink(): Promise<void> {
    const link = app().shareWorkUrl(workId());
    if (!workId()) return;
    // A link that can't be copied can still be read.
    onToast((await app().copyText(link)) ? '链接已复制' : link);
  }

  // Without a work the `&&` stops before the app is asked, so `no-url` covers both a missing work
  // and a work without an address.
  function shareLanding(): void {
    const link = workId() && app().shareLandingUrl(workId());
    probe('player-share.moments', { reason: link ? 'ok' : 'no-url', key: 'moments', workId: workId() });
    if (link) void app().shareToWeChat(link);
    else onToast('暂无作品');
  }

  return {
    openShare,
    hideShareNow,
    hideShareUi,
    closeShare,
    // The sheet closes before the choice is looked at, so an unknown choice does nothing but close
    // it.
    pickShare(act) {
      closeShare();
      if (act === 'copy') void copyLink();
      else if (act === 'tingdan') window.LmrContentApp?.addCurrentToPlaylist();
      else if (act === 'square') void shareToMoments(workId(), onToast);
      else if (act === 'wechat') void app().shareToWeChat(workId() ? app().shareWorkUrl(workId()) : '');
      else if (act === 'moments') shareLanding();
    },
  };
}
