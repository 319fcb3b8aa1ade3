/** The sheet from which a work goes on to others: a playlist, the moments, a link, WeChat. */
import { isNativeApp } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import type { WorkTrack } from '../../kernel/work';
import type { PageState } from '../full/page-state';
import { createPageSheet, onChoice } from './page-sheet';
import { shareToMoments } from './share-to-moments';
import type { WorkSheet } from './sheet-keys';

const APP_ONLY = ['wechat', 'moments'];

export function createShareSheet(state: PageState): WorkSheet {
  const { onToast } = state;
  const element = state.els.shareSheet;
  const sheet = createPageSheet(state, { name: 'share', element });
  const app = () => window.LumoraNativeApp!;
  // The work given at the last opening. The choices read this and not the core, so a track that
  // starts meanwhile doesn't change what is shared.
  let work: WorkTrack | null = null;

  async function copyLink(): Promise<void> {
    if (!work) return;
    const link = app().shareWorkUrl(work.id);
    // A link that can't be copied can still be read.
    onToast((await app().copyText(link)) ? '链接已复制' : link);
  }

  function shareLanding(): void {
    // No work becomes 0, which skips the question to the app and ends in the `no-url` report and
    // the toast.
    const workId = work?.id || 0;
    const link = workId && app().shareLandingUrl(workId);
    probe('player-share.moments', { reason: link ? 'ok' : 'no-url', key: 'moments', workId });
    if (link) void app().shareToWeChat(link);
    else onToast('暂无作品');
  }

  // The keys are the `data-act` values of the buttons. Each entry deals with a missing work in its
  // own way: `copy` and `tingdan` do nothing, `square` passes 0 and gets told there.
  const choices: Record<string, () => void> = {
    copy: () => void copyLink(),
    tingdan: () => work && window.LumoraLibrary?.showAddSheet(work.id, work.title ?? ''),
    square: () => void shareToMoments(work?.id || 0, onToast),
    wechat: () => void app().shareToWeChat(work ? app().shareWorkUrl(work.id) : ''),
    moments: shareLanding,
  };

  // `cancel` doesn't come this far, since `onChoice` closes the sheet for it. An act without an
  // entry just closes.
  function pick(act: string): void {
    sheet.close();
    choices[act]?.();
  }
  onChoice(element, { ...sheet, pick });

  return {
    open(about) {
      // Set even when it is null, so that the work of an earlier opening can't be shared by
      // mistake.
      work = about;
      if (!work) onToast('暂无作品');
      for (const act of APP_ONLY) {
        element.querySelector<HTMLElement>(`[data-act="${act}"]`)!.hidden = !isNativeApp();
      }
      sheet.open();
    },
  };
}
