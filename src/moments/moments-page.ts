/** The moments tab: composer, authors, feed. */
import { isMember } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { onAccountChange } from '../kernel/page-events';
import { createDialogLayer } from '../native/layers/dialog-layer';
import { createAuthorFilter } from './author-filter';
import { bindComposer } from './composer/moment-composer';
import { isInView } from './hold-still';
import { createMomentsList } from './moments-list';

declare global {
  interface Window {
    /** Shows a picture over the whole screen. */
    showImageModal?: (url: string) => void;
  }
}

function bindImageViewer(): void {
  const modal = neededElement('imageModal');
  const image = neededElement<HTMLImageElement>('imageModalImg');
  const layer = createDialogLayer(modal, 'moment-image', { focus: '#imageModalClose' });
  modal.addEventListener('click', ({ target }) => target !== image && layer.hide());
  window.showImageModal = url => {
    image.src = url;
    layer.show();
  };
}

/** Gives the function that loads the page, or loads it anew. */
export function createMomentsPage(): () => Promise<void> {
  const panel = neededElement('panel-moments');
  const list = createMomentsList();
  const filter = createAuthorFilter(userId => {
    list.showAuthor(userId);
    filter.load();
  });

  async function reload(): Promise<void> {
    if (!isMember()) return;
    const shown = list.reload();
    filter.load();
    await shown;
  }

  bindComposer(() => {
    // Who writes elsewhere by now stays there, and so does who reads on.
    const mayMove = !list.isWrittenIn();
    if (mayMove && isInView(neededElement('sendBtn'))) scrollTo(0, 0);
    // Among another author's moments the new one would show nowhere.
    if (!mayMove || !filter.showAll()) void reload();
  });
  bindImageViewer();
  window.reloadMomentsList = reload;
  window.LmrMomentsDoor!.register('moments.reload', reload);
  window.LmrPullRefresh?.register({
    id: 'moments',
    root: panel,
    active: () => !panel.hidden,
    refresh: reload,
  });
  onAccountChange(() => {
    list.reset();
    filter.reset();
    if (!panel.hidden) void reload();
  });
  return reload;
}
