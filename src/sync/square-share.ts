/** Offering one's own recording to the square, where it is looked through before it shows. */

import { probe } from '../kernel/probe';
import { sentenceOf } from '../kernel/request/message-of';
import { NO_NETWORK, type ServerAnswer } from '../kernel/request/request';
import type { WorkId } from '../kernel/work';
import { ask, demand } from './ask';
import { rowId } from './user-lists';

/** By take id: "pending", "approved" or "rejected" with the reason; others have not been offered. */
export type SquareStates = Record<string, { status: string; reason: string }>;

interface SquareApplyResult {
  success: boolean;
  /** The outcome in a word: "dup" for one that was offered before. */
  reason: string;
  /** For the user. */
  message: string;
  /** How the recording stands now. */
  status: string;
}

interface MineAnswer extends ServerAnswer {
  items?: { take_id?: WorkId; status?: string; reject_reason?: string }[];
}

const IN_REVIEW = '审核中';
const ON_SQUARE = '已经在广场';
const NO_TAKE = '缺少录音';
/** By status: what has been offered, and needn't be again. */
const OFFERED: Record<string, string> = { pending: IN_REVIEW, approved: ON_SQUARE };

/** Never rejects: without an answer they stand as `known`. */
export async function loadSquareMine(known: SquareStates = {}): Promise<SquareStates> {
  const report = (reason: string, n: number) => probe('square.mine', { n, reason, key: 'mine' });
  try {
    const { items = [] } = await demand<MineAnswer>('api/square/mine.php', undefined, 'refused');
    report(items.length ? 'ok' : 'empty', items.length);
    const states = items
      .filter(({ take_id }) => take_id)
      .map(({ take_id, status = '', reject_reason = '' }) => [take_id, { status, reason: reject_reason }]);
    return Object.fromEntries(states);
  } catch {
    report('http', 0);
    return known;
  }
}

async function apply(take_id: number): Promise<SquareApplyResult> {
  const refused = { success: false, reason: 'none', message: NO_TAKE, status: '' };
  if (!(take_id > 0)) return refused;
  try {
    const answer = await ask<Partial<SquareApplyResult>>('api/square/apply.php', { take_id });
    const { success, message, status, reason = 'none' } = answer;
    if (success) return { success, reason, message: message || IN_REVIEW, status: status || 'pending' };
    return {
      success: false,
      reason: reason === 'ok' ? 'none' : reason,
      message: message || (reason === 'dup' ? ON_SQUARE : NO_TAKE),
      status: status || '',
    };
  } catch (error) {
    return { ...refused, message: sentenceOf(error, NO_NETWORK) };
  }
}

/** `known` is the status that the user sees. Never rejects. */
export async function applySquareShare(takeId: WorkId, known = ''): Promise<SquareApplyResult> {
  const offered = OFFERED[known];
  if (offered) return { success: true, reason: 'ok', message: offered, status: known };
  const id = rowId(takeId);
  const result = await apply(id);
  probe('square.apply', { takeId: id, reason: result.reason, key: `take:${id || 'none'}` });
  return result;
}

export function paintSquareShareBtn(button: HTMLElement, status = '', reason = ''): void {
  button.classList.toggle('is-pending', status === 'pending');
  button.classList.toggle('is-on', status === 'approved');
  const refused = status === 'rejected' && (reason.trim() || '未通过');
  button.textContent = OFFERED[status] ?? (refused || '分享到广场');
}

export function squareShareToast({ success, reason, message, status }: SquareApplyResult): string {
  // It may have been offered on another phone, or by a request whose answer was lost.
  if (reason === 'dup') return OFFERED[status] ?? ON_SQUARE;
  return message || (success ? IN_REVIEW : NO_TAKE);
}
