import type { DiscoverContext } from '../content/discover-context';
import { flag, probe } from '../kernel/probe';
import { sentenceOf } from '../kernel/request/message-of';
import { textOf } from '../kernel/text/ragged';
import { wholeNumber } from '../kernel/text/whole-number';
import { toast } from '../kernel/toast';
import type { WorkId } from '../kernel/work';

/** A reading that a member has published. */
export interface SquareSubmission {
  id?: WorkId;
  share_id?: WorkId;
  square_share_id?: WorkId;
  work_id?: WorkId;
  title?: string;
  cover_url?: string;
  username?: string;
}

const MISSING = '还没有这首投稿';

/** True: it has started. Guests may hear these too. */
export async function playSquareShare(app: DiscoverContext, item: SquareSubmission): Promise<boolean> {
  const shareId = wholeNumber(item.share_id) || wholeNumber(item.square_share_id);
  const workId = wholeNumber(item.work_id);
  const entry = { shareId, workId, hasPlayer: 1, hasWorkId: flag(workId > 0) };
  probe('share.play', { reason: 'entry', ...entry, key: `s${shareId}-w${workId}` });

  const report = (reason: string) =>
    probe('square.play', { shareId, workId, reason, key: `share:${shareId || 'none'}` });
  const refuse = (text: string) => {
    report('missing');
    toast(text);
    return false;
  };
  if (!shareId) return refuse(MISSING);

  const face = { title: textOf(item.title), cover_url: textOf(item.cover_url) };
  const queue = [{ id: workId, ...face, square_share_id: shareId }];
  app.setTingdanCtx(null);
  app.state.items = queue;
  // A reading that the network has failed is not missing: the player's own reason stays on show.
  let why = MISSING;
  const hear = (message: string) => {
    why = message;
  };
  app.player.on('error', hear);
  try {
    // One that a later tap has overtaken is not missing.
    if (!(await app.playWork(queue[0]!, 0))) return app.state.items === queue && refuse(why);
  } catch (error) {
    return refuse(sentenceOf(error, MISSING));
  } finally {
    app.player.off('error', hear);
  }
  report('ok');
  return true;
}
