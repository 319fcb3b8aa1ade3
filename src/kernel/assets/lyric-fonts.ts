/*
 * Injects one style element that declares two font families with the same source, then loads both
 * and reports the result to the crash log. In the native shell the source is the packaged font's
 * bytes or, if these can't be read, its address. On the web it is an object URL from the durable
 * cache or, failing that, the plain address. A web font that isn't cached yet waits for an idle
 * moment unless the full player is open.
 */
import { isBridgeFileUrl, isNativeBridge } from '../native-bridge';
import { readPackagedFont } from '../packaged-font';
import { whenIdle } from '../when-idle';
import { packagedFontUrl } from './asset-base';

/** Puts the calligraphic face of the lyrics into the page, without a large download while it starts. */

const FACE_ID = 'lmr-font-zhuokai-face';
const RANGES = 'U+0000-00FF, U+2000-206F, U+3000-303F, U+3400-4DBF, U+4E00-9FFF, U+F900-FAFF, U+FF00-FFEF';
/**
 * The order counts: the report takes the first name as the lyric face and the second as the guji
 * face.
 */
const FAMILIES = ['RandomFont', '江西拙楷'] as const;
/**
 * Must lie within RANGES, or loading it would not call for the font. This one is U+7684, inside
 * U+4E00-9FFF.
 */
const SAMPLE = '的';
const IDLE_LIMIT_MS = 20_000;
const NO_IDLE_MS = 8000;

type Via = 'apk-b64' | 'apk-href' | '';

function faceRules(source: string): string {
  // Words in another face until the font is there, rather than none.
  const rules = FAMILIES.map(
    family => `@font-face {
      font-family: "${family}"; font-weight: normal; font-style: normal; font-display: swap;
      src: url(${JSON.stringify(source)}) format("truetype"); unicode-range: ${RANGES};
    }`,
  );
  return rules.join('\n');
}

/**
 * Needs the style element in the document already, since loading by family name looks among the
 * declared faces.
 */
async function reportFace(source: string, via: Via): Promise<void> {
  if (!document.fonts?.load) return;
  const native = isNativeBridge();
  const report = (reason: string, gujiFace: 0 | 1) =>
    window.LumoraCrashLog?.accept('lyric-font.face', {
      reason,
      href: source.slice(0, 96),
      native: native ? 1 : 0,
      converted: isBridgeFileUrl(source) && !source.startsWith('file:') ? 1 : 0,
      gujiFace,
      via,
      key: native ? 'native-web' : 'browser',
    });
  const [lyric, guji] = FAMILIES.map(family => `48px "${family}"`) as [string, string];
  try {
    await document.fonts.load(lyric, SAMPLE);
    await document.fonts.load(guji, SAMPLE);
  } catch {
    report('load-fail', 0);
    return;
  }
  // A load can resolve without having found a face, so both names are checked as well. A missing
  // lyric face decides the reason even when the guji face is there; gujiFace still tells that
  // separately.
  const gujiFace = document.fonts.check(guji, SAMPLE);
  const reason = !document.fonts.check(lyric, SAMPLE) ? 'no-face' : gujiFace ? 'ok' : 'no-guji-face';
  report(reason, gujiFace ? 1 : 0);
}

function inject(source: string, via: Via = ''): void {
  // Installing again replaces the element, so the page holds one set of rules.
  document.getElementById(FACE_ID)?.remove();
  const style = document.createElement('style');
  style.id = FACE_ID;
  style.textContent = faceRules(source);
  document.head.append(style);
  void reportFace(source, via);
}

async function startNative(): Promise<void> {
  try {
    inject(await readPackagedFont('zhuokai'), 'apk-b64');
  } catch {
    inject(packagedFontUrl(), 'apk-href');
  }
}

async function startWeb(url: string): Promise<void> {
  const cache = window.LmrDurableCache;
  // A cache that fails to answer counts as one without the file.
  const cached = await cache?.has(url).catch(() => false);
  // The full player shows lyrics: then the font can't wait.
  const wanted = cached || (cache && document.body.classList.contains('lmr-full-player-open'));
  // Without a durable cache this waits even when the full player is open.
  if (!wanted) await whenIdle(IDLE_LIMIT_MS, NO_IDLE_MS);
  // A missing cache, or a file it can't get, leaves the plain address, and the browser then tries
  // to load that itself.
  inject((await cache?.getObjectUrl(url).catch(() => '')) || url);
}

/**
 * The font table is read now, the bridge when the page has loaded. A load listener added after
 * that event would not run, so a complete page starts at once.
 */
export function installLyricFonts(): void {
  const url = window.LMR_CONTENT_FONTS?.zhuokai;
  const start = () => {
    if (isNativeBridge()) void startNative();
    else if (url) void startWeb(url);
  };
  if (document.readyState === 'complete') start();
  else window.addEventListener('load', start, { once: true });
}
