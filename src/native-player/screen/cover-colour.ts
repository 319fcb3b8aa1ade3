/** Which colour the screen takes from a cover: a light tint under black words, the colour itself for the fog. */
import { probe } from '../../kernel/probe';
import { trackArtworkUrl, type WorkTrack } from '../../kernel/work';
import { nativeModeSpec } from './screen-reads';

/** They stand in for a missing colour. */
const STOCK = /^#?(bbc7a4|747b66|88c710)$/i;

const colours = () => window.LmrCoverColorExtractor;

/** The colour, or nothing for a stock one. */
export const ownColour = (hex = '') => (STOCK.test(hex.trim()) ? '' : hex.trim());

/** The tint of the page: the current cover's, or until that is known the one before. */
export function nativeColorPaintHex(): string {
  const natural = ownColour(colours()?.lastNaturalHex);
  return ownColour(colours()?.lastLightHex) || (natural && ownColour(colours()!.liftToLightRange(natural)));
}

/** However long it takes: the screen keeps the colour before it until then. */
const measure = async (cover: string) =>
  colours()
    ?.getDominantColor(cover)
    .catch(() => null);

export async function resolveColorHex(coverUrl: string): Promise<string> {
  await measure(coverUrl);
  return nativeColorPaintHex();
}

/** The fog's colour, as far as it is known. A work that brings the field decides itself, also when it is empty. */
function knownFogHex(track: WorkTrack): string {
  if (Object.hasOwn(track, 'fog_hex')) return track.fog_hex ?? '';
  return ownColour(colours()?.hexForUrl(trackArtworkUrl(track)));
}

export async function resolveFogHex(track: WorkTrack): Promise<string> {
  const cover = trackArtworkUrl(track);
  if (!cover || Object.hasOwn(track, 'fog_hex') || knownFogHex(track)) return knownFogHex(track);
  await measure(cover);
  const hex = knownFogHex(track);
  if (!hex) probe('random.fog', { reason: 'miss-hex', key: cover.slice(0, 180) });
  return hex;
}

export const specPaintHex = (modeId: string, track: WorkTrack | null) =>
  nativeModeSpec(modeId).bg === 'color' ? nativeColorPaintHex() : track ? knownFogHex(track) : '';
