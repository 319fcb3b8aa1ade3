/** The one page for agreements and policies. It frames them: a remote page must not take the app's place. */
import { buildSettings } from '../../kernel/build-settings';
import { element } from '../../kernel/element';
import { oncePageParsed } from '../../kernel/once-page-parsed';
import { bindBackButton, showOverlay } from '../layers/profile-pages';

const PAGE = 'profile-legal';
const legalBase = buildSettings.legalBase || `${buildSettings.apiBase}/legal/`;

/** Leaves no entry in the history, as a new source would. */
function load(frame: HTMLIFrameElement, address: string): void {
  try {
    frame.contentWindow!.location.replace(address);
  } catch {
    frame.src = address;
  }
}

export function openLegalPage(title: string, file: string): void {
  const frame = element<HTMLIFrameElement>('profile-legal-frame');
  if (!frame) return;
  element('profile-legal-title')!.textContent = title;
  load(frame, legalBase + file);
  showOverlay(PAGE, () => load(frame, 'about:blank'));
}

export function installLegalPage(): void {
  oncePageParsed(() => bindBackButton(PAGE));
}
