/** The sheet from which a work goes on to others: a playlist, the moments, a link, WeChat. */
import { isNativeApp } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { heldId } from '../full/page-gates';
import type { PageState } from '../full/page-state';
import type { PageSheet } from './over-player';
import { createPageSheet, onChoice } from './page-sheet';
import { shareToMoments } from './share-to-moments';

const APP_ONLY = ['wechat', 'moments'];

export function createShareSheet(state: PageState): Pick<PageSheet, 'open'> {
  const { core, onToast } = state;
  const element = state.els.shareSheet;
  const sheet = createPageSheet(state, { name: 'share', element });
  const app = () => window.LumoraNativeApp!;

  async function copyLink(): Promise<void> {
    const id = heldId(core);
    if (!id) return;
    const link = app().shareWorkUrl(id);
    // A link that can't be copied can still be read.
    onToast((await app().copyText(link)) ? '链接已复制' : link);
  }

  function shareLanding(): void {
    const workId = heldId(core);
    const link = workId && app().shareLandingUrl(workId);
    probe('player-share.moments', { reason: link ? 'ok' : 'no-url', key: 'moments', workId });
    if (link) void app().shareToWeChat(link);
    else onToast('暂无作品');
  }

  function pick(act: string): void {
    const id = heldId(core);
    sheet.close();
    if (act === 'copy') void copyLink();
    else if (act === 'tingdan') window.LmrContentApp?.addCurrentToPlaylist();
    else if (act === 'square') void shareToMoments(id, onToast);
    else if (act === 'wechat') void app().shareToWeChat(id ? app().shareWorkUrl(id) : '');
    else if (act === 'moments') shareLanding();
  }
  onChoice(element, { ...sheet, pick });

  return {
    open() {
      if (!heldId(core)) onToast('暂无作品');
      for (const act of APP_ONLY) {
        element.querySelector<HTMLElement>(`[data-act="${act}"]`)!.hidden = !isNativeApp();
      }
      sheet.open();
    },
  };
}
