/** "联系我们", "隐私", and who may write to the user. */
import { watchAccount } from '../kernel/account';
import { buildSettings } from '../kernel/build-settings';
import { element } from '../kernel/element';
import { declareIsland, feedIsland, openIsland } from '../kernel/open-island';
import { onAccountChange } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { mendAnswer } from '../kernel/request/mend-answer';
import { messageOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import { toast } from '../kernel/toast';
import { onTap, write } from '../native/account/form-parts';
import { bindOverlay, closeOverlay, closeWhenAnswered } from '../native/layers/profile-pages';
import { NOT_LOADED, postJson, profileNow, withProfile } from './profile-data';

/**
 * Serves the contact page and the choice of who may write to the user. That choice is read from
 * the profile, painted on the plain page and the island alike, and saved by a tap on one of two
 * rows. Saves may overlap or lose their answer, so a newer save or a changed account decides what
 * may still be painted.
 */
const CONTACT_ISLAND = { key: 'lmr-view-contact', script: 'contact-host', host: 'LmrViewContactHost' };
const ISLAND = { key: 'lmr-view-privacy', script: 'privacy-host', host: 'LmrViewPrivacyHost' };
/** The site owner's account. */
const OWNER_ID = 1;
const RAW_LENGTH = 160;
const NOT_SAVED = '保存失败';

/** Shows whom the user lets write, wherever that stands. Without a choice nothing is ticked. */
function paintAllowed(allow: string, unknown = ''): void {
  // "system" has its own label and any other choice reads as everyone. With an empty choice the
  // second argument shows, such as NOT_LOADED.
  const label = allow ? (allow === 'system' ? '仅系统消息' : '所有人') : unknown;
  write('dm-allow-state', label);
  for (const choice of ['all', 'system']) element(`dm-check-${choice}`)!.hidden = allow !== choice;
  const paintIsland = () => window.LmrViewPrivacyBridge?.setState(label) === true;
  // An empty label isn't worth feeding to an island that has not taken it.
  if (!paintIsland() && label) void feedIsland(ISLAND, paintIsland);
}

/**
 * A profile without a choice counts as "all"; no profile at all leaves both rows without a tick.
 */
const showAllowed = () =>
  withProfile(profile => paintAllowed(profile ? profile.dm_allow || 'all' : '', NOT_LOADED));

const saves = createLatest();

async function saveAllowed(allow: string): Promise<void> {
  // Begun before the request, so a second tap makes this save the older one.
  const isNewest = saves.begin();
  const close = closeWhenAnswered('profile-dm-allow');
  const report = (fields: object) => probe('privacy.dm-allow', { key: allow, ...fields });
  // Starts watching before the request and is asked after the waits, so that one account's choice
  // is never painted for another.
  const sameAccount = watchAccount();
  const settle = () => {
    // Only the server knows which of two it took last.
    if (!isNewest()) return void showAllowed();
    paintAllowed(allow);
    close();
  };
  let response: Response;
  let raw: string;
  // Reading the body belongs in here too: a connection lost halfway is handled like a failed
  // request.
  try {
    response = await postJson('api/update-privacy.php', { dm_allow: allow });
    raw = await response.text();
  } catch (error) {
    report({ reason: messageOf(error) || 'fail' });
    // A lost answer doesn't prove a lost save, so the profile is asked what it holds. If that
    // fails as well, the choice counts as not saved.
    const isSaved = await profileNow().then(
      ({ dm_allow }) => dm_allow === allow,
      () => false,
    );
    if (!sameAccount()) return;
    return isSaved ? settle() : toast(NOT_SAVED);
  }
  const answer = parseAnswer(raw);
  if (!answer.success) {
    const { message: msg = '', detail } = answer;
    toast(msg || NOT_SAVED);
    // The first that isn't empty wins: the detail, then the message, then the status, as in
    // "http-500".
    const reason = detail || msg || `http-${response.status}`;
    return report({ reason, msg, http: response.status, raw: raw.slice(0, RAW_LENGTH) });
  }
  if (sameAccount()) settle();
}

/**
 * Text that isn't JSON becomes an empty answer. It has no success, so saveAllowed treats it as
 * refused and can still report the raw text.
 */
function parseAnswer(text: string): ServerAnswer & { detail?: string } {
  try {
    return mendAnswer(JSON.parse(text)) ?? {};
  } catch {
    return {};
  }
}

/**
 * Closes the contact page and the settings before asking for the message page. Without that
 * function the user gets a notice instead.
 */
function writeToOwner(): void {
  closeOverlay('profile-contact');
  closeOverlay('profile-settings');
  if (window.switchToMessageDetailPage) return void window.switchToMessageDetailPage(OWNER_ID);
  toast('暂时无法联系站长');
  probe('contact.owner', { reason: 'no-api', key: 'owner' });
}

async function copyContact(): Promise<void> {
  const name = buildSettings.contactWechat;
  const isCopied = await window.LumoraNativeApp!.copyText(name);
  // Where copying fails, the notice still shows the name, to be copied by hand.
  toast(isCopied ? `已复制微信号 ${name}` : `请手动复制微信号 ${name}`);
}

export function bindPrivacySettings(): void {
  declareIsland({ key: ISLAND.key, label: '设置隐私', file: 'privacy-island', defaultOn: true });
  declareIsland({ key: CONTACT_ISLAND.key, label: '联系我们', file: 'contact-island', defaultOn: true });
  bindOverlay('btn-contact-us', 'profile-contact', () => void openIsland(CONTACT_ISLAND));
  write('contact-wechat', buildSettings.contactWechat);
  onTap('btn-contact-owner', writeToOwner);
  onTap('btn-contact-wechat', () => void copyContact());

  bindOverlay('btn-settings-privacy', 'profile-privacy', () => void showAllowed());
  // Clears the label and the ticks, which belong to the former account. Opening the page reads
  // them anew.
  onAccountChange(() => paintAllowed(''));
  bindOverlay('btn-dm-allow', 'profile-dm-allow');
  for (const choice of ['all', 'system']) onTap(`btn-dm-allow-${choice}`, () => void saveAllowed(choice));
}
