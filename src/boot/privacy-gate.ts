/** Nobody enters the app who hasn't accepted its terms once. */
import { neededElement } from '../kernel/element';
import { exitApp, nativePlugin, savePreference } from '../kernel/native-bridge';
import { readText, writeText } from '../kernel/storage';
import { reportBoot } from './boot-probe';

const CONSENT_KEY = 'lumora_privacy_accepted_v1';

const gate = () => neededElement('privacy-gate');

export async function hasConsent(): Promise<boolean> {
  if (readText(CONSENT_KEY) === '1') return true;
  const stored = await nativePlugin('Preferences', 'get')
    ?.get({ key: CONSENT_KEY })
    .catch(() => null);
  return stored?.value === '1';
}

/** In the phone's own store too, which outlives the page's. */
async function saveConsent(): Promise<void> {
  writeText(CONSENT_KEY, '1');
  await savePreference(CONSENT_KEY, '1').catch(() => {});
}

export const isGateOpen = () => !gate().hidden;

export function openGate(): void {
  gate().hidden = false;
  gate().querySelector<HTMLElement>('.privacy-sheet')!.focus();
}

export function closeGate(): void {
  gate().hidden = true;
}

function decline(): void {
  if (exitApp()) return;
  reportBoot('privacy-gate.decline', { reason: 'no-exit' });
  alert('需同意协议后方可使用Lumora');
}

export function bindGate(onAccept: () => void): void {
  const accept = neededElement<HTMLButtonElement>('privacy-accept');
  neededElement<HTMLAnchorElement>('privacy-terms-link').href = window.LMR_APP_CONFIG!.legalTermsUrl;
  neededElement<HTMLAnchorElement>('privacy-policy-link').href = window.LMR_APP_CONFIG!.legalPrivacyUrl;
  neededElement('privacy-decline').addEventListener('click', decline);
  accept.addEventListener('click', async () => {
    accept.disabled = true;
    await saveConsent();
    accept.disabled = false;
    onAccept();
  });
}
