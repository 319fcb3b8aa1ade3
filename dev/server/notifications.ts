import type { Server as HttpServer } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Accounts } from './accounts';

const PING_MS = 25_000;

/** The socket at /ws/notifications, over which members hear of news at once. */
export class Notifications {
  private readonly sockets = new WebSocketServer({ noServer: true });
  /** The session of each socket. Whose it is, is asked at every frame: it may have ended. */
  private readonly sessions = new Map<WebSocket, string>();
  private readonly pulse = setInterval(() => {
    for (const socket of this.sockets.clients) socket.ping();
  }, PING_MS);

  constructor(
    http: HttpServer,
    private readonly accounts: Accounts,
  ) {
    http.on('upgrade', (request, socket, head) => {
      if (!/^\/ws\/notifications(\?|$)/.test(request.url ?? '')) {
        socket.destroy();
        return;
      }
      this.sockets.handleUpgrade(request, socket, head, client => {
        client.once('message', frame => this.sessions.set(client, sessionIn(String(frame))));
        client.on('close', () => this.sessions.delete(client));
        client.on('error', () => client.terminate());
      });
    });
  }

  send(userId: number, message: object): void {
    const text = JSON.stringify(message);
    for (const [socket, session] of this.sessions) {
      if (this.accounts.bySession(session)?.id === userId) socket.send(text);
    }
  }

  close(): void {
    clearInterval(this.pulse);
    for (const socket of this.sockets.clients) socket.terminate();
    this.sockets.close();
  }
}

/** The first frame also names a user, which proves nothing. */
function sessionIn(frame: string): string {
  try {
    const { type, payload } = JSON.parse(frame);
    return type === 'auth' ? String(payload.session) : '';
  } catch {
    return '';
  }
}
