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

/** Asks for a name and makes the list, with a first work where there is one. False when nothing came of it. */
export async function createPlaylist(question: string, track_id: WorkId = 0): Promise<boolean> {
  const name = window.prompt(question, '我的听单');
  if (!name) return false;
  try {
    await changePlaylists('create', { name: name.trim(), track_id });
  } catch (error) {
    toast(sentenceOf(error, REFUSED));
    return false;
  }
  toast('听单已创建');
  return true;
}
