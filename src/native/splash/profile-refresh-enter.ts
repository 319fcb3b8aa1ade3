/**
 * After an update of the app the page comes back on the profile without a splash. Its cards
 * stay invisible until the tab is laid out, and then rise into place.
 */
import { painted } from '../../kernel/painted';
import { probe } from '../../kernel/probe';

const HOLD = 'lmr-ota-refresh-hold';
const ENTER = 'lmr-ota-refresh-in';
const RISE_PX = 5;
const LOOK_MS = 50;
const LOOKS = 40;
const ENTRANCE_MS = 380;
const LEAST_HEIGHT = 8;

const root = document.documentElement;
const byId = (id: string) => document.getElementById(id);
const heightOf = (node: Element | null | undefined) => node?.getBoundingClientRect().height ?? 0;

/** The card of a signed-in user with its icons. */
function userParts(): (Element | null)[] {
  const view = byId('profile-user');
  const card = view?.matches('.user-profile') ? view : view?.querySelector('.user-profile');
  return [card ?? null, view?.querySelector('.profile-icon-region') ?? null];
}

function isLaidOut(): boolean {
  const panel = byId('panel-profile');
  if (!panel || panel.hidden) return false;
  const parts = byId('profile-user')?.hidden === false ? userParts() : [byId('profile-guest')];
  return parts.every(part => heightOf(part) > LEAST_HEIGHT);
}

function enter(): void {
  root.classList.add(ENTER);
  const [card, icons] = userParts().map(part => Math.round(heightOf(part)));
  probe('profile.ota-refresh.enter', {
    reason: 'in',
    key: 'enter',
    risePx: RISE_PX,
    headerN: byId('lmr-header') ? 1 : 0,
    botN: byId('bottom-nav') ? 1 : 0,
    cardH: card,
    iconH: icons,
  });
  setTimeout(() => root.classList.remove(HOLD, ENTER), ENTRANCE_MS);
}

function look(tries: number): void {
  if (isLaidOut()) void painted().then(enter);
  else if (tries === LOOKS) enter();
  else setTimeout(look, LOOK_MS, tries + 1);
}

export function scheduleProfileRefreshEnter(): void {
  if (root.classList.contains(HOLD)) look(1);
}
