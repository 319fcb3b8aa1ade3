/** A link from the player's page of the site brings a report on a faulty work, to the peer that the link names. */
import { pause } from '../kernel/pause';
import { readText, removeStored, writeText } from '../kernel/storage/storage';
import { userIdOf } from '../kernel/user';
import { isOpen, type Thread } from '../messages/thread-state';
import { sendMessage } from './thread-send';

const DELAY_MS = 500;
/** The address whose report is sent, or on its way. It outlasts a reload of the page. */
const SENT_KEY = 'messageErrorReport';

/** The site's links are encoded twice. */
export function addressParameter(name: string): string {
  const value = new URLSearchParams(location.search).get(name) ?? '';
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
}

export async function sendErrorReport(thread: Thread): Promise<void> {
  const title = addressParameter('zongmc');
  const workId = addressParameter('track_id');
  const isForPeer = userIdOf(addressParameter('user_id')) === thread.peer;
  if (addressParameter('from') !== 'player' || !title || !isForPeer) return;

  do await pause(DELAY_MS);
  while (isOpen(thread) && !thread.isUpToDate);
  if (!isOpen(thread) || readText(SENT_KEY, '', 'session') === location.search) return;
  writeText(SENT_KEY, location.search, 'session');
  const text = `从${title}页报错${workId && ` [track_id:${workId}]`} [from:player]`;
  if (!(await sendMessage(thread, text))) removeStored(SENT_KEY, 'session');
}
