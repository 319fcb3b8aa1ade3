/*
 * Keeps the choice between an island and its classic piece in the local storage, one switch for
 * each island. The page's address can overwrite the switches in one go, and since it writes them
 * down, the choice outlasts that visit.
 */
import { readText, writeText } from '../kernel/storage/storage';

const PREFIX = 'lmr-view-';
const ISLANDS = [
  'about',
  'contact',
  'settings-main',
  'home',
  'discover',
  'player',
  'notify',
  'privacy',
  'playback',
  'history',
  'favorites',
  'library',
  'account',
  'title',
  'cover',
  'progress',
  'duration',
  'loop',
  'transport',
  'act',
  'playlist',
  'comment',
  'login-pass',
  'mini',
];

export function isIslandWanted(key: string, byDefault: boolean): boolean {
  // An empty entry follows the default; a stored text other than "island" means classic, even
  // where the default is on.
  return (readText(key) || (byDefault ? 'island' : 'legacy')) === 'island';
}

/** The way out when an island misbehaves on a phone: "islands=0" in the page's address turns all of them off. */
export function applyRescueSwitch(query = location.search): void {
  const choice = /[?&]islands=([01])(?:&|$)/.exec(query)?.[1];
  if (!choice) return;
  const value = choice === '1' ? 'island' : 'legacy';
  // Stored keys catch switches the list lacks; the list catches those never stored, which would
  // otherwise follow their default.
  for (const key of new Set([...storedSwitches(), ...ISLANDS.map(name => PREFIX + name)])) {
    writeText(key, value);
  }
}

function storedSwitches(): string[] {
  try {
    return Object.keys(localStorage).filter(key => key.startsWith(PREFIX));
  } catch {
    return [];
  }
}
