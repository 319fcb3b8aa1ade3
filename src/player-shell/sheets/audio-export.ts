/** Hands the work's recording out of the app: into the phone's music folder, to WeChat, or as a download. */

import { isNativeApp } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { messageOf, sentenceOf } from '../../kernel/request/message-of';
import { isOwnServer } from '../../kernel/request/own-servers';
import { saveBlob } from '../../kernel/storage/save-blob';
import { fileNameOf } from '../../kernel/text/file-name';
import type { WorkTrack } from '../../kernel/work';
import type { PageState } from '../full/page-state';

/**
 * Matters to the native app alone: in a browser both modes end in the same download, and only the
 * first toast differs.
 */
type Mode = 'save' | 'wechat';

const FAILED = '下载失败';

async function download(url: string, name: string, headers: Record<string, string>): Promise<void> {
  // A host of others may allow plain requests only, and our cookies are none of its business.
  const request: RequestInit = isOwnServer(url)
    ? { credentials: 'include', headers }
    : { credentials: 'omit' };
  // `fetch` resolves for a 404 or 500 too. Without the check on `ok`, the body of an error page
  // would be saved under the name of an mp3.
  const answer = await window.fetch(url, request);
  if (!answer.ok) throw new Error(FAILED);
  saveBlob(await answer.blob(), name);
}

export async function exportAudio(
  { core, onToast }: PageState,
  track: WorkTrack | null,
  mode: Mode,
): Promise<void> {
  if (!track?.id) return onToast('请先播放作品');
  // Has to come before the address is resolved, because that goes by `track` and not by what is
  // sounding.
  if (core.getPlaybackSource() === 'myRead') {
    onToast('不能导出跟读录音');
    return probe('follow-read.export', { audioKind: 'myRead', key: 'myRead' });
  }
  onToast(mode === 'wechat' ? '正在准备分享…' : '正在下载…');
  try {
    const app = window.LumoraNativeApp!;
    const url = await window.LumoraAudioAccess!.resolveTrackUrl(track);
    const name = `${fileNameOf(track, 'Lumora')}.mp3`;
    const headers = app.nativeRequestHeaders();
    if (!isNativeApp()) {
      // The whole file is fetched before this resolves, so the toast after it appears only once
      // the blob has been handed to `saveBlob`.
      await download(url, name, headers);
      onToast('已开始下载');
    } else if (await app.exportAudio({ url, name, mode, headers })) {
      onToast(mode === 'wechat' ? '已打开微信' : '已保存到音乐文件夹');
    }
  } catch (error) {
    // The user gets a readable sentence, while the probe keeps the raw message, or 'fail' when the
    // error carries none.
    onToast(sentenceOf(error, FAILED));
    probe('player.study.audio', { reason: messageOf(error) || 'fail', key: mode });
  }
}
