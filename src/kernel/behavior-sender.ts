/*
 * Turns events into JSON and posts them to the server from a queue in memory. The function that
 * `createBehaviorSender` returns fills the queue and starts a timer; `send` takes one event and
 * sets the timer again while others wait. Each sender has its own queue, timer and time of last
 * sending.
 */
import type { ServerAnswer } from './request';
import { wholeNumber } from './whole-number';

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
const WAITING_LIMIT = 30;

function userFields() {
  const user = window.LumoraNativeApp?.currentUser?.();
  const boot = window.LMR_SERVER_BOOT;
  return {
    user_id: wholeNumber(user?.id || boot?.userId),
    user_nickname: user?.nickname || user?.username || boot?.nickname || boot?.username || '',
  };
}

async function post(body: string): Promise<void> {
  const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body };
  const app = window.LumoraNativeApp;
  if (app?.fetchJson) {
    await app.fetchJson<ServerAnswer>(PATH, request);
    return;
  }
  // Without the app's own `fetchJson` the request goes out directly, and `keepalive` lets it
  // outlive the page. With no address either, the event is dropped silently.
  const url = window.LMR_CONTENT_CONFIG?.apiUrl(PATH);
  if (url) await window.fetch(url, { ...request, credentials: 'include', keepalive: true });
}

/** Sends events one by one at a calm pace, the oldest first; too many drop the oldest. */
export function createBehaviorSender(): (eventType: string, fields?: EventFields) => void {
  const waiting: string[] = [];
  let timer = 0;
  let lastSent = Number.NEGATIVE_INFINITY;

  function schedule(): void {
    // One timer at a time, 0 meaning none. If the last event left 2 seconds ago, this waits 3000
    // ms; before the first, the infinite gap gives 0.
    if (!timer) timer = window.setTimeout(send, Math.max(0, PACE_MS - (Date.now() - lastSent)));
  }

  function send(): void {
    timer = 0;
    const body = waiting.shift();
    if (!body) return;
    // Set before the answer comes, so a slow or failed request doesn't hold up the next.
    lastSent = Date.now();
    // Lost seconds of listening are no fault that anyone could mend.
    post(body).catch(() => {});
    if (waiting.length) schedule();
  }

  return (eventType, fields = {}) => {
    const { page_id = null, title = '', duration_seconds = 0, session_id = '', details, extraKey } = fields;
    // The user is read now and not when the event leaves, so a later change of account doesn't
    // alter what already waits.
    const event = {
      event_type: eventType,
      page_id,
      title,
      device: DEVICE,
      ...userFields(),
      duration_seconds,
      session_id,
      details: extraKey ? { extraKey, ...details } : { ...details },
    };
    if (waiting.length >= WAITING_LIMIT) waiting.shift();
    waiting.push(JSON.stringify(event));
    schedule();
  };
}
