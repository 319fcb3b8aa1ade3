import { watchAccount } from '../account';
import { messageOf } from './message-of';
import type { ServerAnswer } from './request';

export interface Question {
  /** Rests while the answer is awaited. */
  button: HTMLButtonElement | null;
  ask(): Promise<ServerAnswer | null>;
  /** Shows why it didn't work; an empty text takes an earlier one away. */
  tell(text: string): void;
  /** What to say when the server gives no reason. */
  refused: string;
  /** What to say when no answer came; otherwise as above. */
  failed?: string;
  /** Hears the reason for the log. */
  report?(reason: string): void;
}

/** True when the server has agreed. Otherwise the user reads why, unless another has come meanwhile. */
export async function askServer({ button, ask, tell, refused, failed, report }: Question): Promise<boolean> {
  const sameAccount = watchAccount();
  if (button) button.disabled = true;
  try {
    const answer = await ask();
    if (!sameAccount()) return false;
    tell(answer?.success ? '' : answer?.message || refused);
    if (!answer?.success) report?.(answer?.message || 'fail');
    return answer?.success === true;
  } catch (error) {
    if (!sameAccount()) return false;
    tell(failed ?? refused);
    report?.(messageOf(error) || 'fail');
    return false;
  } finally {
    if (button) button.disabled = false;
  }
}
