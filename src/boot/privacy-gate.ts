/** Nobody enters the app who hasn't accepted its terms once. */
import { neededElement } from '../kernel/element';
import { exitApp, nativePlugin, savePreference } from '../kernel/native-bridge';
import { withinOrNull } from '../kernel/request/within';
import { readText, writeText } from '../kernel/storage/storage';
import { reportBoot } from './boot-probe';

/**
 * Both stores use this key. Under another key an earlier acceptance isn't found, and the user is
 * asked again.
 */
const CONSENT_KEY = 'lumora_privacy_accepted_v1';
/** A store that doesn't answer must not keep the app shut. */
const STORE_MS = 2000;

const gate = () => neededElement('privacy-gate');

/**
 * The page's own storage answers at once, so the phone's store is asked just when that has no '1'.
 * A missing plugin, a store that stays silent for STORE_MS or a value other than '1' counts as no
 * consent, and the result is false.
 */
export async function hasConsent(): Promise<boolean> {
  if (readText(CONSENT_KEY) === '1') return true;
  const stored = await withinOrNull(STORE_MS, nativePlugin('Preferences', 'get')?.get({ key: CONSENT_KEY }));
  return stored?.value === '1';
}

/** In the phone's own store too, which outlives the page's. */
async function saveConsent(): Promise<void> {
  // Written before the wait, so a phone store that stalls delays the user by STORE_MS at most and
  // the page has its copy already.
  writeText(CONSENT_KEY, '1');
  await withinOrNull(STORE_MS, savePreference(CONSENT_KEY, '1'));
}

export const isGateOpen = () => !gate().hidden;

/** What keeps the sheet from being the question that the user is meant to answer. */
function faultOf(sheet: HTMLElement | null): string {
  // The names stand in the order of the variables that take them; swapping two would check the
  // wrong button's label.
  const [title, decline, accept] = ['title', 'decline', 'accept'].map(name =>
    document.getElementById(`privacy-${name}`),
  );
  // Comes first because the label check below reads the text of both buttons.
  if (!sheet || !title || !decline || !accept) return 'no-sheet';
  if (sheet.querySelector('ul')) return 'long-list';
  const isNamed = decline.textContent.includes('暂不使用') && accept.textContent.includes('我同意');
  return isNamed ? '' : 'btn-label';
}

/**
 * The gate is shown before the sheet gets the focus, as a hidden element can't take it. A fault is
 * just reported: the gate stays open.
 */
export function openGate(): void {
  gate().hidden = false;
  const sheet = gate().querySelector<HTMLElement>('.privacy-sheet');
  sheet?.focus();
  const reason = faultOf(sheet);
  if (reason) reportBoot('privacy-gate.show', { reason });
}

export function closeGate(): void {
  gate().hidden = true;
}

function decline(): void {
  if (exitApp()) return;
  reportBoot('privacy-gate.decline', { reason: 'no-exit' });
  alert('需同意协议后方可使用Lumora');
}

/**
 * Needs LMR_APP_CONFIG to be set, and is meant for one call, since a second would add the
 * listeners again.
 */
export function bindGate(onAccept: () => void): void {
  const accept = neededElement<HTMLButtonElement>('privacy-accept');
  neededElement<HTMLAnchorElement>('privacy-terms-link').href = window.LMR_APP_CONFIG!.legalTermsUrl;
  neededElement<HTMLAnchorElement>('privacy-policy-link').href = window.LMR_APP_CONFIG!.legalPrivacyUrl;
  neededElement('privacy-decline').addEventListener('click', decline);
  accept.addEventListener('click', async () => {
    // Disabled during the save, which can take STORE_MS, so a second tap doesn't run onAccept
    // twice.
    accept.disabled = true;
    await saveConsent();
    accept.disabled = false;
    onAccept();
  });
}
