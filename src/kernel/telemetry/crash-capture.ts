/*
 * Turns console errors, uncaught script errors, unhandled rejections, failed loads and errors of
 * the native engine into `CrashReport` rows for the `persist` it is given. Console errors and
 * failed loads share one burst limit; the other kinds go to `persist` directly. `captureFaults`
 * wraps `console.error` and adds listeners that stay for the life of the page, so a second call
 * would report the same fault twice.
 */
import { type NativeEvents, onNative } from '../native-bridge';
import { isPageAddress } from './crash-facts';
import { type CrashReport, isIgnored, STACK_LIMIT } from './crash-item';

type Persist = (report: CrashReport) => void;
type EngineError = NativeEvents['LumoraPlayback']['engineError'];

const BURST_MS = 60_000;
const BURST_LIMIT = 8;
const ENGINE_RETRIES_MS = [400, 2000];

function stackOf(error: unknown): string {
  if (!error) return '';
  const { stack, message } = error as Partial<Error>;
  return String(typeof error === 'string' ? error : stack || message || error).slice(0, STACK_LIMIT);
}

function asText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value === null || value === undefined) return String(value);
  const { message } = value as Partial<Error>;
  if (message) return String(message);
  try {
    // `JSON.stringify` gives undefined for a function or symbol and throws on a cycle; both end in
    // `String`.
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

/** Lets a few reports a minute through, and none that is caused by storing another. */
function withBurstLimit(persist: Persist): Persist {
  let windowStart = Number.NEGATIVE_INFINITY;
  let count = 0;
  let capturing = false;
  return report => {
    if (capturing) return;
    // The window opens with the first report after the previous one ran out, and doesn't slide:
    // eight reports pass, and the ninth is dropped unless more than 60 seconds have gone by since
    // the first.
    if (Date.now() - windowStart > BURST_MS) {
      windowStart = Date.now();
      count = 0;
    }
    if (++count > BURST_LIMIT) return;
    // If `persist` itself calls `console.error`, that call lands here again and must be refused.
    // The `finally` lifts the mark also when `persist` throws; otherwise every later report would
    // be dropped.
    capturing = true;
    try {
      persist(report);
    } finally {
      capturing = false;
    }
  };
}

function captureConsole(persist: Persist): void {
  const original = console.error;
  console.error = (...args: unknown[]) => {
    // The original runs first and outside the `try`, so a failure to report never costs the
    // console its message.
    original.apply(console, args);
    try {
      const message = args.map(asText).join(' ') || 'console.error';
      const stack = stackOf(args.find(value => (value as Partial<Error> | null)?.stack));
      persist({ source: 'console', level: 'error', message, stack });
    } catch {
      // The console has the message already.
    }
  };
}

/** The address that an element failed to load. */
function addressOf(element: Element): string {
  const { src, currentSrc } = element as Partial<HTMLImageElement>;
  return src || currentSrc || (element as Partial<HTMLLinkElement>).href?.toString() || '';
}

function captureFailedLoad(element: Element, persist: Persist): void {
  const url = addressOf(element);
  if (!url || isIgnored(url) || (element instanceof HTMLImageElement && isPageAddress(url))) return;
  persist({
    source: 'console',
    level: 'error',
    message: `Failed to load ${element.tagName} ${url.slice(0, 400)}`,
    extra: { tag: element.tagName, url: url.slice(0, 500) },
  });
}

function captureScriptError(event: ErrorEvent, persist: Persist): void {
  // The browser withholds `error` for scripts of another origin; the event then takes its place
  // and gives at least its message.
  const error: unknown = event.error || event;
  const message = String(event.message || (error as Partial<Error>).message || 'window.error');
  persist({
    source: 'js',
    level: 'error',
    message,
    stack: stackOf(error),
    extra: {
      reason: /SyntaxError/i.test(message) ? 'syntax' : 'js',
      file: (event.filename || '').slice(0, 160),
      line: event.lineno || '',
      col: event.colno || '',
    },
  });
}

function captureRejection({ reason }: PromiseRejectionEvent, persist: Persist): void {
  persist({
    source: 'js',
    level: 'error',
    message: String((reason as Partial<Error> | null)?.message || (reason ?? '')) || 'unhandledrejection',
    stack: stackOf(reason),
    extra: { reason: 'js', file: '', line: '', col: '' },
  });
}

function captureEngineError(event: EngineError | undefined, persist: Persist): void {
  const error = event ?? {};
  const stale = [true, 'true', 1].includes(error.stale as boolean);
  persist({
    source: 'exoplayer',
    level: stale ? 'warn' : 'error',
    message: error.message || '播放失败',
    stack: error.stack,
    android_release: error.android_release,
    device: error.device,
    native_engine: true,
    extra: {
      error_code: error.errorCode,
      error_code_name: error.errorCodeName,
      cause: error.cause,
      url: error.url,
      title: error.title,
      track_id: error.trackId,
      prepare_seq: error.prepareSeq,
      stale,
      http: Number(error.http) || 0,
      expiresAt: Number(error.expiresAt) || 0,
    },
  });
}

/** The shell may list its engine a moment after the page has begun. */
function listenToEngine(persist: Persist): void {
  const heard = (event: EngineError | undefined) => captureEngineError(event, persist);
  let listening = false;
  const listen = () => {
    // A null answer counts as not attached yet. Once a try at 0, 400 or 2000 ms succeeds, the
    // later ones do nothing, so no error is heard twice.
    if (!listening) listening = onNative('LumoraPlayback', 'engineError', heard) !== null;
  };
  listen();
  for (const ms of ENGINE_RETRIES_MS) setTimeout(listen, ms);
}

export function captureFaults(persist: Persist): void {
  const persistFew = withBurstLimit(persist);
  captureConsole(persistFew);
  // Failed loads don't bubble, so the listener needs the capture phase to hear them at the window.
  // Their target is an element; that of a script error is the window itself.
  window.addEventListener(
    'error',
    event => {
      if (event.target instanceof Element) captureFailedLoad(event.target, persistFew);
      else captureScriptError(event, persist);
    },
    true,
  );
  window.addEventListener('unhandledrejection', event => captureRejection(event, persist));
  listenToEngine(persist);
}
