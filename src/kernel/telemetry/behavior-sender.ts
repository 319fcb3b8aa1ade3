import { accountId, viewerName } from '../account';
import type { ServerAnswer } from '../request/request';

export interface EventFields {
  page_id?: number | null;
  title?: string;
  duration_seconds?: number;
  session_id?: string;
  details?: Record<string, unknown>;
  /** Goes into `details`: the server counts an event of the same key once. */
  extraKey?: string;
}

const PATH = 'api/log-user-event.php';
const DEVICE = 'Lumora';
const PACE_MS = 5000;
/** Events come with taps: what the tap wants goes first. */
const SOON_MS = 1000;
const WAITING_LIMIT = 30;

async function post(body: string): Promise<void> {
  const headers = { 'Content-Type': 'application/json' };
  const request = { method: 'POST', headers, body, keepalive: true };
  const app = window.LumoraNativeApp;
  if (app?.fetchJson) {
    await app.fetchJson<ServerAnswer>(PATH, request);
    return;
  }
  const url = window.LMR_CONTENT_CONFIG?.apiUrl(PATH);
  if (url) await window.fetch(url, { ...request, credentials: 'include' });
}

/** Sends events one by one at a calm pace, the oldest first; too many drop the oldest. */
export interface BehaviorSender {
  record(eventType: string, fields?: EventFields): void;
  /** Doesn't wait for the next turn of the page, which may be its last, but keeps the pace. */
  sendNow(): void;
}

export function createBehaviorSender(): BehaviorSender {
  const waiting: string[] = [];
  let timer = 0;
  let lastSent = Number.NEGATIVE_INFINITY;

  const restOfPace = () => Math.max(0, PACE_MS - (Date.now() - lastSent));

  function schedule(): void {
    timer ||= window.setTimeout(send, Math.max(SOON_MS, restOfPace()));
  }

  function send(): void {
    clearTimeout(timer);
    timer = 0;
    const body = waiting.shift();
    if (!body) return;
    lastSent = Date.now();
    // Lost seconds of listening are no fault that anyone could mend.
    post(body).catch(() => {});
    if (waiting.length) schedule();
  }

  function record(eventType: string, fields: EventFields = {}): void {
    const { page_id = null, title = '', duration_seconds = 0, session_id = '', details, extraKey } = fields;
    const event = {
      event_type: eventType,
      page_id,
      title,
      device: DEVICE,
      user_id: accountId(),
      user_nickname: viewerName(),
      duration_seconds,
      session_id,
      details: extraKey ? { extraKey, ...details } : { ...details },
    };
    if (waiting.length >= WAITING_LIMIT) waiting.shift();
    waiting.push(JSON.stringify(event));
    schedule();
  }

  return {
    record,
    sendNow() {
      if (!restOfPace()) send();
    },
  };
}
