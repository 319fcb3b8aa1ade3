/** The colours of covers: each is found once, by the server or else from the picture, and remembered. */
import { probe } from '../../kernel/probe';
import { createSharedRuns } from '../../kernel/request/shared-runs';
import { trackArtworkUrl, type WorkTrack } from '../../kernel/work';
import { fullAddress } from '../cover-address';
import { liftToLightRange } from './colour-math';
import { colourOf, loadPicture } from './cover-sample';

/** They stand for works without a cover. */
const PLACEHOLDERS = /default_ava\.png|^\/images\/changpian\.png$/;
/** An address that leads to a page. */
const PAGES = /^(#|\.|\.\/)$|index\.html|\.php([?#]|$)/i;
const HEX = /^#[0-9a-f]{6}$/i;
const KEY_LENGTH = 180;

const report = (reason: string, address: string) =>
  probe('cover-color.extract', { reason, key: address.slice(0, KEY_LENGTH) });

function addressOf(cover: string): URL | null {
  try {
    return new URL(decodeURI(fullAddress(cover)), location.href);
  } catch {
    return null;
  }
}

/** Where the API hands on the picture of another server, so that the page may read it. */
function proxyAddress({ origin, pathname }: URL, more = ''): string {
  const cover = encodeURIComponent(origin + decodeURI(pathname));
  return window.LMR_CONTENT_CONFIG!.apiUrl('cover-proxy.php', `u=${cover}${more}`);
}

async function askServer(cover: URL): Promise<string> {
  try {
    const response = await fetch(proxyAddress(cover, '&hex=1'), { credentials: 'omit' });
    const { ok, hex } = await response.json();
    return ok === true && HEX.test(hex) ? hex : '';
  } catch {
    return '';
  }
}

const sharedAnswers = createSharedRuns<string>();

export class CoverColour {
  /** The colour of the current work's cover, that cover, and the tint that goes under black words. */
  lastNaturalHex = '';
  lastNaturalHexUrl = '';
  lastLightHex = '';

  /** The cover of a work that says its colour itself: it isn't looked for. */
  _dropUrl = '';
  /** The current work's cover, as a key. */
  protected currentCover = '';
  private readonly hexByCover = new Map<string, string>();

  /** One entry for a cover, whatever its address carries at its end. */
  urlKey(url: string): string {
    return url.trim().split(/[?#]/, 1)[0]!.replace(/\/+$/, '');
  }

  rememberHex(url: string, hex: string): void {
    const key = this.urlKey(url);
    if (key && HEX.test(hex.trim())) this.hexByCover.set(key, hex.trim());
  }

  hexForUrl(url: string): string {
    return this.hexByCover.get(this.urlKey(url)) ?? '';
  }

  colorLocked(url: string): boolean {
    return this._dropUrl !== '' && this.urlKey(this._dropUrl) === this.urlKey(url);
  }

  /** The cover's light tint; null when there is none. */
  async getDominantColor(url: string): Promise<string | null> {
    const cover = url.trim();
    if (!cover || PLACEHOLDERS.test(cover) || PAGES.test(cover)) return null;
    const known = this.hexForUrl(cover);
    if (known) return this.take(cover, known);
    if (this.colorLocked(cover)) return this.lastLightHex || null;

    const address = addressOf(cover);
    if (!address) return null;
    const told = await sharedAnswers(address.href, () => askServer(address));
    if (told) return this.learn(cover, address, told);

    const source = address.origin === location.origin ? address.href : proxyAddress(address);
    report('proxy-empty', source);
    const seen = await this.measure(cover, source);
    if (!seen) return seen === '' ? '#ffffff' : null;
    return this.learn(cover, address, seen);
  }

  /** Empty for a picture without colour, null for one that can't be seen. */
  private async measure(cover: string, source: string): Promise<string | null> {
    const picture = await loadPicture(source).catch(() => null);
    if (!picture) {
      report('load-fail', source);
      return null;
    }
    try {
      return colourOf(picture);
    } catch {
      report('canvas', source);
      if (this.isCurrent(cover)) this.setLast('', '');
      return null;
    }
  }

  private learn(cover: string, address: URL, hex: string): string {
    this.rememberHex(cover, hex);
    this.rememberHex(address.href, hex);
    return this.take(cover, hex);
  }

  /** Only the current work's colour is shown. Others are found ahead, or come too late. */
  private take(cover: string, hex: string): string {
    if (this.isCurrent(cover)) this.setLast(cover, hex);
    return liftToLightRange(hex);
  }

  private isCurrent(cover: string): boolean {
    return this.currentCover === this.urlKey(cover);
  }

  setLast(cover: string, hex: string): void {
    this.lastNaturalHex = hex;
    this.lastNaturalHexUrl = cover;
    this.lastLightHex = hex && liftToLightRange(hex);
  }
}

/** The natural colour of the work that plays, once it is known; empty for a cover without one. */
export async function awaitColour(track: WorkTrack | null): Promise<string> {
  const colours = window.LmrCoverColorExtractor!;
  const cover = track ? trackArtworkUrl(track) : '';
  const tint = await colours.getDominantColor(cover);
  const colour = colours.lastNaturalHex || tint || '';
  if (cover && !colour) report('fallback', cover);
  return colour;
}
