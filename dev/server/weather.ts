import { type Exchange, Reply } from './exchange';
import { matches, type Routes } from './routing';

/**
 * slow: answers later · fail: status 500 · rubbish: no JSON · vanish: the connection breaks ·
 * ragged: the good answer as a careless server gives it: numbers as text, and for empty texts null, false or a list.
 */
export type WeatherMode = 'slow' | 'fail' | 'rubbish' | 'vanish' | 'ragged';

export interface WeatherRule {
  /** A route's path; an ending "*" covers everything below, "*" alone all. */
  route: string;
  mode: WeatherMode;
  /** How long the answer waits, in every mode. */
  ms?: number;
  /** How many requests it hits before it passes; without it, all. */
  times?: number;
}

const MODES: readonly string[] = ['slow', 'fail', 'rubbish', 'vanish', 'ragged'] satisfies WeatherMode[];
const SLOW_MS = 3000;

/** Bad weather on purpose: how the app is tried against a poor network and a broken server. */
export class Weather {
  private rules: WeatherRule[] = [];

  set(route: string, mode: WeatherMode, options: { ms?: number; times?: number } = {}): void {
    this.rules = [...this.rules.filter(rule => rule.route !== route), { route, mode, ...options }];
  }

  clear(route?: string): void {
    this.rules = route ? this.rules.filter(rule => rule.route !== route) : [];
  }

  list(): WeatherRule[] {
    return this.rules;
  }

  /** Null lets the request pass. "gone" means that the connection was cut. */
  async meet(
    { path, response }: Pick<Exchange, 'path' | 'response'>,
    fair: () => Promise<Reply>,
  ): Promise<Reply | 'gone' | null> {
    const rule = this.rules.find(({ route }) => matches(route, path));
    if (!rule) return null;
    if (rule.times !== undefined && --rule.times <= 0) this.clear(rule.route);
    const wait = rule.ms ?? (rule.mode === 'slow' ? SLOW_MS : 0);
    if (wait) await new Promise(resolve => setTimeout(resolve, wait));
    if (rule.mode === 'slow') return null;
    if (rule.mode === 'ragged') return ragged(await fair());
    if (rule.mode === 'fail') return new Reply('{"success":false,"message":"服务器出错了"}', { status: 500 });
    if (rule.mode === 'rubbish') return new Reply('<!doctype html><p>%PDF {"succ', { type: 'text/html' });
    response.destroy();
    return 'gone';
  }
}

const NO_TEXT = [null, [], false];

function ragged(reply: Reply): Reply {
  const { body, options } = reply;
  if (typeof body !== 'string' || !body || !(options.type ?? 'json').includes('json')) return reply;
  const fray = (field: string, value: unknown) => {
    if (typeof value === 'number') return String(value);
    return value === '' ? NO_TEXT[field.length % NO_TEXT.length] : value;
  };
  return new Reply(JSON.stringify(JSON.parse(body), fray), options);
}

/** /dev/weather?route=api/content/*&mode=slow&ms=800 · /dev/weather?clear · /dev/weather shows the rules. */
export function weatherRoutes(on: Routes, weather: Weather): void {
  on.any('dev/weather', ({ query }) => {
    if (query.has('clear')) weather.clear(query.text('clear') || undefined);
    const mode = query.text('mode');
    if (MODES.includes(mode)) {
      weather.set(query.text('route', '*'), mode as WeatherMode, {
        ms: query.has('ms') ? query.number('ms') : undefined,
        times: query.has('times') ? query.number('times') : undefined,
      });
    }
    return { success: true, weather: weather.list() };
  });
}
