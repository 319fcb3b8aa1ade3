/*
 * Measures two waits against bare counterparts: a long stored thread until it is laid out, and a
 * message on its way from one phone to another. For the second, the writer's page returns the
 * moment of sending, while watchers in the receiving pages leave the moment of arrival in the
 * body's dataset, where the round loop picks it up. The stored thread is timed last, in the
 * writer's page, because it empties and refills the thread shown there.
 */
import type { Page } from 'playwright-core';
import { SESSION_KEY } from '../../src/kernel/storage/stored-keys';
import { type Bench, type Figure, newPhone, ratio, waitForWorks } from './bench';

const ROUNDS = 15;
const STORED = 1000;
/** Long enough for the requests of the round before to end. */
const REST_MS = 300;

async function openThread(bench: Bench, user: string, peer: number): Promise<Page> {
  const page = await (await newPhone(bench, { user })).newPage();
  await page.goto(`${bench.server.url}/lumora/`);
  await waitForWorks(page);
  await page.evaluate(id => window.switchToMessageDetailPage!(id), peer);
  await page.waitForSelector('#messageContent .empty-state');
  await page.waitForFunction(() => !document.body.classList.contains('lmr-message-sliding'));
  return page;
}

/** Runs in the page of user 1: until the rows are laid out, from the storage and from ready markup. */
async function timeOpening([count, rounds, restMs]: readonly [number, number, number]) {
  // Odd ids go from user 1 to user 2 and even ids back, with one, two or three repeats of the text
  // in turn. The times rise a minute per message, and the last is a minute old.
  const messages = Array.from({ length: count }, (_, at) => ({
    id: at + 1,
    sender_id: 1 + (at % 2),
    receiver_id: 2 - (at % 2),
    content: '但愿人长久，千里共婵娟。'.repeat(1 + (at % 3)),
    created_at: new Date(Date.now() - (count - at) * 60_000).toISOString(),
    is_read: 1,
  }));
  const conversation_999 = { conversationId: 999, targetUserId: 2, messages, completeUpTo: count };
  const record = JSON.stringify({ cacheVersion: '1.0', conversations: { conversation_999 } });
  const content = document.getElementById('messageContent')!;
  const times = { app: [] as number[], plain: [] as number[] };
  let markup = '';
  // Even rounds open the thread through the app, odd ones insert the markup which the round before
  // left behind, so both lay out the same rows. An even round has to come first.
  for (let round = 0; round < rounds * 2; round++) {
    window.MessageDetailModule!.cleanup();
    content.replaceChildren();
    // Written again every round, so that each opening starts from the same record.
    localStorage.setItem('messageCache_v1_1', record);
    await new Promise(resolve => setTimeout(resolve, restMs));
    const start = performance.now();
    if (round % 2) content.innerHTML = markup;
    else window.MessageDetailModule!.init(2, 999);
    // Reading scrollHeight forces the layout, which brings it into the measured time. An empty
    // height adds no time at all.
    if (content.scrollHeight) times[round % 2 ? 'plain' : 'app'].push(performance.now() - start);
    markup = content.innerHTML;
  }
  return times;
}

/** Runs in the reader's page: it notes when a bubble stands, and when a socket of its own gets a frame. */
async function watchArrivals(sessionKey: string) {
  const socket = new WebSocket(`${location.origin.replace('http', 'ws')}/ws/notifications`);
  await new Promise(resolve => socket.addEventListener('open', resolve));
  socket.send(JSON.stringify({ type: 'auth', payload: { session: localStorage.getItem(sessionKey) } }));
  const { dataset } = document.body;
  socket.addEventListener('message', () => {
    // Keeps the first frame only, until the round loop deletes the entry. Page clocks start at
    // different moments, so timeOrigin is added to make times from two pages comparable.
    dataset['plain'] ||= String(performance.timeOrigin + performance.now());
  });
  const content = document.getElementById('messageContent');
  // The listener's page is a bare API answer without a thread, so it needs only the socket.
  if (!content) return;
  new MutationObserver(() => {
    if (content.scrollHeight) dataset['app'] ||= String(performance.timeOrigin + performance.now());
  }).observe(content, { childList: true });
}

/** Runs in the writer's page. The bare message goes to user 7, whose page does nothing but listen. */
function send(kind: 'app' | 'plain'): number {
  const box = document.querySelector<HTMLTextAreaElement>('#messageInputExpanded')!;
  box.value = '海上生明月';
  // Setting the value from a script fires no event, so the box is told of it by hand.
  box.dispatchEvent(new Event('input'));
  const start = performance.timeOrigin + performance.now();
  const body = JSON.stringify({ receiver_id: 7, content: box.value });
  const headers = { 'Content-Type': 'application/json' };
  if (kind === 'app') document.getElementById('sendButton')!.click();
  else void fetch('api/send-message.php', { method: 'POST', headers, body });
  return start;
}

export async function measureMessages(bench: Bench): Promise<Figure[]> {
  const [writer, reader] = [await openThread(bench, 'demo', 2), await openThread(bench, 'demo2', 1)];
  const listener = await (await newPhone(bench, { user: '老周读诗' })).newPage();
  await listener.goto(`${bench.server.url}/lumora/api/get-unread-messages.php`);
  const arrivals = { app: [] as number[], plain: [] as number[] };
  for (const page of [reader, listener]) await page.evaluate(watchArrivals, SESSION_KEY);
  for (let round = 0; round < ROUNDS * 2; round++) {
    const [kind, page] = round % 2 ? (['plain', listener] as const) : (['app', reader] as const);
    await page.waitForTimeout(REST_MS);
    // Cleared after the rest and before sending, or a frame from earlier would pass for this
    // arrival.
    await page.evaluate(name => delete document.body.dataset[name], kind);
    const start = await writer.evaluate(send, kind);
    await page.waitForTimeout(REST_MS);
    const end = await page.waitForFunction(name => document.body.dataset[name], kind);
    // The page stamped the arrival itself, so neither the rest nor the polling above lengthens the
    // result.
    arrivals[kind].push(Number(await end.jsonValue()) - start);
  }
  const { app, plain } = await writer.evaluate(timeOpening, [STORED, ROUNDS, REST_MS] as const);
  for (const page of [writer, reader, listener]) await page.context().close();
  return [
    ratio('a stored thread of 1,000 messages', app, plain, 1.5),
    ratio('from 发送 to the other phone', arrivals.app, arrivals.plain, 2),
  ];
}
