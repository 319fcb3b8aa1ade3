import type { Server as HttpServer, IncomingMessage } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Accounts } from './accounts';

const PING_MS = 25_000;

/** The socket at /ws/notifications, over which members hear of news at once. */
export class Notifications {
  private readonly sockets = new WebSocketServer({ noServer: true });
  private readonly owners = new Map<WebSocket, number>();
  private readonly pulse = setInterval(() => {
    for (const socket of this.sockets.clients) socket.ping();
  }, PING_MS);

  constructor(http: HttpServer, sessionOf: (request: IncomingMessage) => string, accounts: Accounts) {
    http.on('upgrade', (request, socket, head) => {
      if (!/^(\/lumora)?\/ws\/notifications(\?|$)/.test(request.url ?? '')) {
        socket.destroy();
        return;
      }
      this.sockets.handleUpgrade(request, socket, head, client => {
        this.owners.set(client, accounts.bySession(sessionOf(request))?.id ?? 0);
        client.on('close', () => this.owners.delete(client));
        client.on('error', () => client.terminate());
      });
    });
  }

  send(userId: number, message: object): void {
    const text = JSON.stringify(message);
    for (const [socket, owner] of this.owners) if (owner === userId) socket.send(text);
  }

  close(): void {
    clearInterval(this.pulse);
    for (const socket of this.sockets.clients) socket.terminate();
    this.sockets.close();
  }
}
