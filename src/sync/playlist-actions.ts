import { accountId, askToSignIn, watchAccount } from '../kernel/account';
import { readDraft, writeDraft } from '../kernel/drafts';
import { sentenceOf } from '../kernel/request/message-of';
import type { Fields, ServerAnswer } from '../kernel/request/request';
import { sendOnce } from '../kernel/request/send-once';
import { rowsOf } from '../kernel/text/ragged';
import { toast } from '../kernel/toast';
import type { WorkId } from '../kernel/work';
import { ask, demand, LOAD_FAILED, REFUSED } from './ask';
import { ownPlaylists, type PlaylistLists, reloadPlaylists } from './playlists';

const PATH = 'api/library/playlists.php';

/** Changes the user's lists on the server, and shows them anew. Rejects when it refuses or can't be asked. */
export async function changePlaylists(action: string, fields: Fields): Promise<void> {
  await demand(PATH, { action, ...fields }, REFUSED);
  void reloadPlaylists();
}

/** Nobody can delete a list. */
async function makeList(name: string, track_id: WorkId): Promise<void> {
  const answer = await sendOnce({
    what: ['list', name, track_id],
    known: ownPlaylists().map(({ id }) => id),
    post: () => ask<ServerAnswer>(PATH, { action: 'create', name, track_id }),
    async find({ known }) {
      const { created } = await demand<ServerAnswer & PlaylistLists>(PATH, undefined, LOAD_FAILED);
      // Lists that have yet to load are unknown, but a new one holds no more than its first work.
      const isThere = rowsOf(created).some(
        list => list.name === name && list.track_count <= 1 && !known.includes(list.id),
      );
      return isThere ? { success: true } : null;
    },
  });
  if (!answer.success) throw new Error(answer.message || REFUSED);
  void reloadPlaylists();
}

const DRAFT = 'new list';

/** For which account and work a list is being made. */
const underWay = new Set<string>();

/** Asks for a name and makes the list, with a first work where there is one. False when nothing came of it. */
export async function createPlaylist(question: string, track_id: WorkId = 0): Promise<boolean> {
  const purpose = `${accountId()} ${track_id}`;
  if (underWay.has(purpose)) {
    toast('正在创建听单');
    return false;
  }
  const name = window.prompt(question, readDraft(DRAFT).text || '我的听单');
  if (!name) return false;
  writeDraft(DRAFT, { text: name });
  const owner = accountId();
  underWay.add(purpose);
  const sameAccount = watchAccount();
  try {
    await makeList(name.trim(), track_id);
  } catch (error) {
    if (!sameAccount()) return false;
    toast(sentenceOf(error, REFUSED));
    void askToSignIn();
    return false;
  } finally {
    underWay.delete(purpose);
  }
  if (readDraft(DRAFT, owner).text === name) writeDraft(DRAFT, { text: '' }, owner);
  if (sameAccount()) toast('听单已创建');
  return sameAccount();
}
