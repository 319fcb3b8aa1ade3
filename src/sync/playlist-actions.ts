import { accountId } from '../kernel/account';
import { askToSignIn, readDraft, writeDraft } from '../kernel/drafts';
import { sentenceOf } from '../kernel/request/message-of';
import type { Fields } from '../kernel/request/request';
import { toast } from '../kernel/toast';
import type { WorkId } from '../kernel/work';
import { demand, REFUSED } from './ask';
import { reloadPlaylists } from './playlists';

/** Changes the user's lists on the server, and shows them anew. Rejects when it refuses or can't be asked. */
export async function changePlaylists(action: string, fields: Fields): Promise<void> {
  await demand('api/library/playlists.php', { action, ...fields }, REFUSED);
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
  try {
    await changePlaylists('create', { name: name.trim(), track_id });
  } catch (error) {
    toast(sentenceOf(error, REFUSED));
    void askToSignIn();
    return false;
  } finally {
    underWay.delete(purpose);
  }
  if (readDraft(DRAFT, owner).text === name) writeDraft(DRAFT, { text: '' }, owner);
  toast('听单已创建');
  return true;
}
