/** The key below the pages makes the file. The app then hands it to the phone or to WeChat. */

import { html, toElement } from '../../kernel/html';
import { isNativeApp } from '../../kernel/native-bridge';
import { pause } from '../../kernel/pause';
import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { messageOf } from '../../kernel/request/message-of';
import { saveBlob } from '../../kernel/storage/save-blob';
import { base64Of } from '../../kernel/text/base64';
import { toPdf } from './pdf';

/** A phone that never answers doesn't keep the keys. */
const BUSY_MS = 5000;

/** Other pages, also those of the next work, put an end to the file that is being made. */
const newest = createLatest();

const say = (text: string) => window.LumoraNativeApp!.overlayToast(text);

function key(label: string, kind: 'primary' | 'ghost', run?: () => void): HTMLElement {
  const button = toElement<HTMLButtonElement>(
    html`<button class="btn-${kind}" type="button">${label}</button>`,
  );
  button.disabled = !run;
  if (run) button.addEventListener('click', run);
  return button;
}

/** The answer takes the pages that there are now. */
export function createFoot(foot: HTMLElement, fileName: string): (papers: HTMLElement[]) => void {
  let papers: HTMLElement[] = [];

  const offerMaking = () =>
    foot.replaceChildren(key('生成文档', 'primary', papers.length ? () => void make() : undefined));

  async function make(): Promise<void> {
    const isWanted = newest.begin();
    try {
      const pdf = await toPdf(papers, number => {
        if (isWanted()) foot.replaceChildren(key(`生成中 ${number}/${papers.length}…`, 'primary'));
        return isWanted();
      });
      if (!pdf || !isWanted()) return;
      probe('player-doc.pdf', {
        reason: 'ok',
        pageN: papers.length,
        native: flag(isNativeApp()),
        key: 'doc-pdf',
      });
      if (isNativeApp()) return offerHandingOver(pdf);
      saveBlob(pdf, fileName);
    } catch (error) {
      if (!isWanted()) return;
      say('生成失败');
      probe('player-doc.pdf', { reason: 'canvas', err: messageOf(error).slice(0, 80), key: 'doc-pdf' });
    }
    if (isWanted()) offerMaking();
  }

  function offerHandingOver(pdf: Blob): void {
    const { savePdf, sharePdfToWeChat } = window.LumoraNativeApp!;
    const setBusy = (busy: boolean) => {
      for (const button of foot.querySelectorAll('button')) button.disabled = busy;
    };
    const hand = async (give: typeof savePdf, done: string, failed: string) => {
      setBusy(true);
      const content = await base64Of(pdf).catch(() => '');
      const giving = content !== '' && give(fileName, content);
      void Promise.race([giving, pause(BUSY_MS)]).then(() => setBusy(false));
      if (!content) say(failed);
      else if ((await giving) && done) say(done);
    };
    foot.replaceChildren(
      key('保存到本地', 'ghost', () => void hand(savePdf, '已保存', '保存失败')),
      // WeChat itself tells that it has the file.
      key('分享到微信', 'primary', () => void hand(sharePdfToWeChat, '', '分享失败')),
    );
  }

  return next => {
    newest.drop();
    papers = next;
    offerMaking();
  };
}
