/** The faces that a document can be set in. The phone has the first; the others are files, fetched once they are wanted. */
import { buildSettings } from '../../kernel/build-settings';
import { isNativeApp } from '../../kernel/native-bridge';
import { readPackagedFont } from '../../kernel/packaged-font';
import { flag, probe } from '../../kernel/probe';
import { createSharedRuns } from '../../kernel/request/shared-runs';

const SONG = 'SimSun, "Songti SC", "Noto Serif SC", "Noto Serif CJK SC", serif';

/** Song stands in for the characters that a file lacks. */
export const FONTS = {
  song: { label: '宋体', family: SONG },
  zhuokai: { label: '拙楷', family: `LmrDocZhuokai, "江西拙楷", ${SONG}` },
  dakai: { label: '东方大楷', family: `Dakai, "阿里妈妈东方大楷", ${SONG}` },
};

export type DocFont = keyof typeof FONTS;
type FontFile = Exclude<DocFont, 'song'>;

/** The lyrics and the looks of the player use the same files: who comes second finds them in the page. */
const FACES: Record<FontFile, [own: string, others: string]> = {
  zhuokai: ['LmrDocZhuokai', '江西拙楷'],
  dakai: ['Dakai', '阿里妈妈东方大楷'],
};

/** How much of a font has arrived; 1 once the page can write with it. */
const shares = new Map<DocFont, number>([['song', 1]]);
const joined = createSharedRuns<boolean>();
let onChange = () => {};

const isReady = (font: DocFont) => shares.get(font) === 1;
/** From 0 to 1 while the font is on its way. */
export const shareOnItsWay = (font: DocFont) => (isReady(font) ? undefined : shares.get(font));

export function watchFonts(listener: () => void): void {
  onChange = listener;
}

function note(font: FontFile, share?: number): void {
  if (share === undefined) shares.delete(font);
  else shares.set(font, share);
  onChange();
}

async function isInPage(font: FontFile): Promise<boolean> {
  const asked = FACES[font].map(face => document.fonts.load(`48px "${face}"`, '的').catch(() => []));
  return (await Promise.all(asked)).some(faces => faces.length > 0);
}

/** Addresses under which a font may lie, the nearest first; empty where it doesn't. */
async function* sourcesOf(font: FontFile): AsyncGenerator<string> {
  const store = window.LmrThemeEngine;
  if (font === 'dakai' && store) {
    // It is ready only once the page can write with it.
    await store.ensureFont(font, { onProgress: share => note(font, Math.min(share, 0.99)) });
    yield store.fontObjectUrl(font);
  }
  yield readPackagedFont(font).catch(() => '');

  const site = buildSettings.apiBase;
  const onSite = {
    zhuokai: [window.resolveZanferAsset!('/fonts/zhuokai.ttf'), new URL('/fonts/zhuokai.ttf', site).href],
    dakai: [`${site}/skins/fonts/dakai.ttf`],
  };
  for (const address of [...onSite[font], `${site}/content/fonts/${font}.ttf`]) {
    yield window.LmrDurableCache!.getObjectUrl(address).catch(() => '');
  }
}

async function bring(font: FontFile): Promise<boolean> {
  for await (const source of sourcesOf(font)) {
    if (!source) continue;
    const face = new FontFace(FACES[font][0], `url(${JSON.stringify(source)})`);
    const isLoaded = await face.load().then(
      () => true,
      () => false,
    );
    if (!isLoaded) continue;
    document.fonts.add(face);
    return true;
  }
  return false;
}

/** False when the font can't be had now. */
export async function loadFont(font: DocFont): Promise<boolean> {
  if (font === 'song' || isReady(font)) return true;
  return joined(font, async () => {
    note(font, 0);
    const isLoaded = (await isInPage(font)) || (await bring(font).catch(() => false));
    note(font, isLoaded ? 1 : undefined);
    if (font === 'dakai') {
      probe('player-doc.font', {
        reason: isLoaded ? 'dakai-ready' : 'dakai-fail',
        dk: flag(isLoaded),
        key: font,
      });
    }
    return isLoaded;
  });
}

/** What comes with the app, or has been fetched before, can be chosen without waiting. */
export async function settleFonts(): Promise<void> {
  const isKept = window.LmrThemeEngine?.fontState('dakai') === 'ready';
  const [zk, dk] = await Promise.all([loadFont('zhuokai'), isKept && loadFont('dakai')]);
  const facts = { zk: flag(zk), dk: flag(dk), zkFam: FACES.zhuokai[0], native: flag(isNativeApp()) };
  probe('player-doc.font', { reason: zk ? (dk ? 'ok' : 'zk-only') : 'none', ...facts, key: 'doc-font' });
}
