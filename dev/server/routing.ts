import type { Exchange } from './exchange';

/** Returns what is sent as JSON, a `Reply` for anything else, or null when nothing is there (404). */
export type Handler = (exchange: Exchange) => unknown;

interface Route {
  method: string;
  path: string;
  handler: Handler;
}

/** The table of addresses. A later route wins over an earlier one, so a test can replace any answer. */
export class Routes {
  private readonly table: Route[] = [];

  /** `path` as under the app's root, "api/foo.php"; an ending "*" takes everything below. */
  readonly get = (path: string, handler: Handler): void => this.add('GET', path, handler);
  readonly post = (path: string, handler: Handler): void => this.add('POST', path, handler);
  readonly any = (path: string, handler: Handler): void => this.add('*', path, handler);

  find(method: string, path: string): { handler: Handler; rest: string } | null {
    const wanted = method === 'HEAD' ? 'GET' : method;
    const route = this.table.find(
      entry => (entry.method === wanted || entry.method === '*') && matches(entry.path, path),
    );
    return route ? { handler: route.handler, rest: path.slice(route.path.length - 1) } : null;
  }

  private add(method: string, path: string, handler: Handler): void {
    this.table.unshift({ method, path, handler });
  }
}

/** "api/content/*" covers everything below, any other pattern only itself. */
export function matches(pattern: string, path: string): boolean {
  return pattern.endsWith('*') ? path.startsWith(pattern.slice(0, -1)) : pattern === path;
}
