/*
 * Starts a server of its own and plays two members against it, over HTTP and over the notification
 * socket. The tests share that server and its data, so they compare with earlier counts and undo
 * the block they set. Silence on a socket is proved by a ping round trip instead of a timed wait.
 */
import { once } from 'node:events';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { type DevServer, startServer } from '../server';

const DEMO = 1;
const DEMO2 = 2;

let server: DevServer;
let sessions: Record<number, string>;

beforeAll(async () => {
  server = await startServer({ quiet: true });
  sessions = { [DEMO]: server.signIn('demo'), [DEMO2]: server.signIn('demo2') };
});
afterAll(() => server.close());

/**
 * A body makes the call a POST, none makes it a GET. The session header alone says who calls, so
 * `sessions` must hold the user first. Refusals are returned like other answers, for the test to
 * inspect.
 */
async function call(userId: number, path: string, body?: object): Promise<Record<string, unknown>> {
  const answer = await fetch(`${server.url}/lumora/api/${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'x-lumora-session': sessions[userId]!, 'content-type': 'application/json' },
    body: body && JSON.stringify(body),
  });
  return (await answer.json()) as Record<string, unknown>;
}

const unread = async (userId: number) => (await call(userId, 'get-unread-messages.php'))['unread_count'];

/** Frames keep their order, so all earlier ones have arrived afterwards. */
function roundTrip(socket: WebSocket): Promise<unknown> {
  socket.ping();
  return once(socket, 'pong');
}

/**
 * Returns only after a round trip, so the server has received the auth frame before a test goes
 * on. The payload is free, which lets a test send a session that doesn't belong to the user.
 */
async function listen(payload: object): Promise<WebSocket> {
  const socket = new WebSocket(`${server.url.replace('http', 'ws')}/ws/notifications`);
  await once(socket, 'open');
  socket.send(JSON.stringify({ type: 'auth', payload }));
  await roundTrip(socket);
  return socket;
}

it('brings a message to its reader at once, and to nobody else', async () => {
  // The demo data may already hold unread messages, so the total is checked against this number.
  const before = Number(await unread(DEMO));
  const socket = await listen({ user_id: DEMO, session: sessions[DEMO] });
  const impostor = await listen({ user_id: DEMO, session: 'guessed' });
  const overheard: unknown[] = [];
  impostor.on('message', data => overheard.push(data));
  // The wait begins before the message is sent, since `once` catches only events that come after
  // it.
  const frame = once(socket, 'message');
  // The sender named in the body is not believed.
  const sent = await call(DEMO2, 'send-message.php', { sender_id: 7, receiver_id: DEMO, content: '你好' });

  const pushed = JSON.parse(String((await frame)[0])) as Record<string, unknown>;
  // This 1 counts the one conversation, whereas `unread` below sums all of them.
  expect(pushed).toMatchObject({ type: 'new_message', last_message: '你好', unread_count: 1 });
  expect(await unread(DEMO)).toBe(before + 1);

  const thread = { conversation_id: sent['conversation_id'] };
  expect(await call(DEMO, 'get-messages.php', thread)).toMatchObject({
    messages: [{ sender_id: DEMO2, receiver_id: DEMO, content: '你好', is_read: 0 }],
  });
  // A third member who knows the conversation's id still gets no messages from it.
  sessions[7] = server.signIn('老周读诗');
  expect(await call(7, 'get-messages.php', thread)).toMatchObject({ messages: [] });

  await call(DEMO, 'mark-messages-read.php', thread);
  expect(await unread(DEMO)).toBe(before);
  // A frame wrongly sent to this socket would have arrived before the pong, so the empty list
  // below means something.
  await roundTrip(impostor);
  expect(overheard).toEqual([]);
  socket.close();
  impostor.close();
});

it('lets no word through to someone who has blocked the sender', async () => {
  await call(DEMO, 'block-user.php', { action: 'block', blocked_user_id: DEMO2 });
  const { moments } = (await call(DEMO, `moments.php?action=user_list&user_id=${DEMO}`)) as {
    moments: { id: number; comment_count: number }[];
  };
  const moment_id = moments[0]!.id;
  // The calls run one after another. They cover the three ways to reach a member tried here: a
  // message, a comment and a like.
  const refused = [
    await call(DEMO2, 'send-message.php', { receiver_id: DEMO, content: '在吗' }),
    await call(DEMO2, 'moments.php?action=comment', { moment_id, content: '在吗' }),
    await call(DEMO2, 'moments.php?action=like', { moment_id }),
  ];
  for (const answer of refused) {
    expect(answer).toMatchObject({ success: false, error: expect.stringContaining('拉黑') });
  }
  await call(DEMO, 'block-user.php', { action: 'unblock', blocked_user_id: DEMO2 });
  // A like toggles. Had the refused one been stored, this one would take it back and answer false.
  expect(await call(DEMO2, 'moments.php?action=like', { moment_id })).toMatchObject({ is_liked: true });
});
