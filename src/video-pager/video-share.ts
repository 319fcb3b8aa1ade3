/** The sheets over a video: its own share sheet, and the page of comments while that lies in the pager. */
import { buildSettings } from '../kernel/build-settings';
import { isNativeApp } from '../kernel/native-bridge';
import { probe } from '../kernel/probe';
import type { WorkId } from '../kernel/work';
import { part } from './pager-layer';
import { currentId, type Pager } from './pager-state';

const SHARE_KEY = 'lmr-vp-share';
const COMMENTS_KEY = 'player-comments';

export function createShare({ state, layer, meta }: Pager) {
  const sheet = part('share-sheet');
  const layers = window.LmrLayers!;
  // What syncSheets saw last, so that it can tell comments that have just closed from comments
  // that weren't open.
  let hadComments = false;
  /** The video that the share sheet was opened for: a swipe may have begun before. */
  let shared: WorkId = 0;

  const hasComments = () => layer.root.querySelector('.lmr-vp-comments.is-open') !== null;
  // The share sheet wins if both are open. An empty string means neither, which is also what hides
  // the dim layer.
  const sheetKind = () => (layers.isOpen(SHARE_KEY) ? 'share' : hasComments() ? 'cmt' : '');
  const report = (reason: string, key: string) => probe('video.share', { reason, key, id: currentId(state) });

  function syncSheets(): void {
    part('dim').hidden = !sheetKind();
    // The comments cover the top edge too, so the status icons follow them.
    layer.root.classList.toggle('lmr-bar-layer', !hasComments());
    // Refreshes once, on the step from open to closed. The old value must be compared before the
    // next line overwrites it.
    if (hadComments && !hasComments()) void meta.refresh();
    hadComments = hasComments();
  }

  const closeShareSheet = () => void layers.close(SHARE_KEY);

  async function act(choice: string): Promise<void> {
    const app = window.LumoraNativeApp!;
    const link = `${buildSettings.publicOrigin}/lumora/content/index.php?video=${encodeURIComponent(shared)}`;
    // The link above has been built by now, so opening the sheet for another video while the copy
    // is awaited doesn't change it.
    closeShareSheet();
    if (choice === 'copy') report((await app.copyText(link)) ? 'copy' : 'copy-fail', 'sh-copy');
    if (choice !== 'wechat') return;
    void app.shareToWeChat(link);
    report('wechat', 'sh-wx');
  }

  part('share-btn').addEventListener('click', () => {
    part('wechat').hidden = !isNativeApp();
    shared = currentId(state);
    layers.open({ key: SHARE_KEY, kind: 'sheet', element: sheet, focus: 'button', hide: syncSheets });
    syncSheets();
    report('open', 'sh');
    probe('video.sheet', { reason: 'open', key: 'sheet-open', which: 'share' });
  });
  sheet.addEventListener('click', ({ target }) => {
    // A tap on an icon inside a button finds the button; one beside the buttons finds nothing and
    // has no effect here.
    const choice = (target as Element).closest<HTMLElement>('[data-act]')?.dataset['act'];
    if (choice) void act(choice);
  });

  return {
    sheetKind,
    syncSheets,
    dismissSheets(): void {
      // Asked before anything closes, since afterwards the answer would differ and the probe would
      // report the wrong sheet.
      const which = sheetKind();
      if (which === 'share') closeShareSheet();
      else if (!layers.close(COMMENTS_KEY)) window.LmrFullPlayerView?.active?.hideCommentsNow();
      probe('video.sheet', { reason: 'dim', key: 'sheet-dim', which });
    },
  };
}
