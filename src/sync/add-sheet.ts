/** "加入听单": puts one work into a list of the user's own. Opens from any screen. */

import { watchAccount } from '../kernel/account';
import { element } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { onAccountChange } from '../kernel/page-events';
import { pause } from '../kernel/pause';
import { probe } from '../kernel/probe';
import { renewChildren } from '../kernel/renew-children';
import { sentenceOf } from '../kernel/request/message-of';
import { retryButton } from '../kernel/retry-line';
import { toast } from '../kernel/toast';
import type { WorkId } from '../kernel/work';
import { LOAD_FAILED, REFUSED } from './ask';
import { claimLibrary } from './library-owner';
import type { Playlist } from './playlists';
import { runOnTap } from './run-on-tap';

const LAYER = 'add-playlist-modal';
const SLIDE_MS = 300;

/** For which work the sheet is open. An answer that comes later may find it closed, or open for another. */
let opened: { track: WorkId } | null = null;

const library = () => window.LumoraLibrary!;
const sheet = () => element(LAYER)!;
const hint = (text: string) => toElement(html`<p class="modal-hint">${text}</p>`);

export function showAddSheet(trackId: WorkId, title = ''): void {
  const hasTrack = trackId ? 1 : 0;
  if (!claimLibrary()) {
    probe('native-sheet.show', { reason: 'no-login', hasTrack, key: 'lib-add' });
    toast('请先登录');
    return window.LmrContentApp?.openLogin();
  }
  const opening = { track: trackId };
  opened = opening;
  element('add-playlist-hint')!.textContent = `将「${title}」加入：`;
  // A button that still adds the work before takes no other tap.
  element('add-playlist-list')!.replaceChildren();
  void offerLists();
  window.LmrLayers!.open({
    key: LAYER,
    kind: 'sheet',
    element: sheet(),
    ofAccount: true,
    show() {
      // It slides only from a place where it has been laid out.
      sheet().getBoundingClientRect();
      sheet().classList.add('is-open');
      probe('native-sheet.show', { reason: 'shown', hid: 0, hasTrack, key: 'lib-add' });
    },
    hide() {
      if (opened === opening) opened = null;
      sheet().classList.remove('is-open');
      probe('native-sheet.hide', { reason: 'hide', beforeHid: 0, afterHid: 0, stacked: 1, key: 'lib-add' });
      return pause(SLIDE_MS);
    },
  });
}

const hide = () => void window.LmrLayers!.close(LAYER);

/** `add` answers whether the work has come into a list. */
async function closeAfter(add: (track: WorkId) => Promise<boolean>): Promise<void> {
  const opening = opened;
  if (opening && (await add(opening.track)) && opened === opening) hide();
}

/** The user's own lists, as known until the server has answered. */
async function offerLists(): Promise<void> {
  const opening = opened;
  const list = element('add-playlist-list')!;
  const offer = (otherwise: Element[]) => {
    const lists = library().ownPlaylists().map(pick);
    renewChildren(list, lists.length ? lists : otherwise);
  };
  offer([hint('加载中…')]);
  const isKnown = await library().reloadPlaylists();
  if (opened !== opening) return;
  const nothing = hint(isKnown ? '暂无听单，可新建' : LOAD_FAILED);
  if (!isKnown) nothing.append(retryButton(offerLists));
  offer([nothing]);
}

function pick({ id, name, track_count }: Playlist): HTMLElement {
  const button = toElement(html`
    <button class="btn-ghost btn-block library-pick-btn" type="button" data-pl-id="${id}">${name} (${track_count} 首)</button>`);
  runOnTap(button, () => closeAfter(track => addTo(id, track)));
  return button;
}

async function addTo(tingdan_id: number, track_id: WorkId): Promise<boolean> {
  const sameAccount = watchAccount();
  try {
    await library().changePlaylists('add_track', { tingdan_id, track_id });
  } catch (error) {
    if (sameAccount()) toast(sentenceOf(error, REFUSED));
    return false;
  }
  if (!sameAccount()) return false;
  // Over the sheet of another work it would speak of that.
  if (opened?.track === track_id || !opened) toast('已加入听单');
  return true;
}

export function bindAddSheet(): void {
  onAccountChange(() => element('add-playlist-list')!.replaceChildren());
  element('btn-add-playlist-cancel')!.addEventListener('click', hide);
  const create = (track: WorkId) => library().createPlaylist('新建听单名称', track);
  element('btn-add-playlist-create')!.addEventListener('click', () => void closeAfter(create));
  sheet().addEventListener('click', ({ target }) => {
    if (target === sheet()) hide();
  });
}
