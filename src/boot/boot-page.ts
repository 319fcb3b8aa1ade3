/** The shell's first page. It asks for consent once, and from then on only opens the app. */
import { neededElement } from '../kernel/element';
import {
  hasBridge,
  isNativeBridge,
  listedPluginNames,
  lookUpPlugin,
  nativePlugin,
  onNative,
  type Removable,
} from '../kernel/native-bridge';
import { oncePageParsed } from '../kernel/once-page-parsed';
import { messageOf } from '../kernel/request/message-of';
import { within } from '../kernel/request/within';
import { writeText } from '../kernel/storage/storage';
import { ENTRY_KEY } from '../kernel/storage/stored-keys';
import { undoUpdate } from '../updates/failed-start';
import { countStart, leaveUncounted } from '../updates/start-count';
import { reportBoot } from './boot-probe';
import { bindGate, closeGate, hasConsent, isGateOpen, openGate } from './privacy-gate';

/**
 * Limits the list of plugin names in a report, in characters.
 */
const NAMES_LENGTH = 240;
/** Until then the splash covers "重试". */
const ANSWER_MS = 15_000;
/** Whoever leaves after a longer wait for the copy may well have met a broken one. */
const IMPATIENT_MS = 3000;

/**
 * The listener for leaving the app, set by `startBootPage`. Once `countAll` has removed it, a
 * pause no longer calls `leaveUncounted`.
 */
let leaving: Removable | null = null;
const countAll = () => leaving?.remove();

const error = () => neededElement('boot-error');

async function drawUnderStatusBar(): Promise<void> {
  const bar = nativePlugin('LumoraStatusBar', 'overlay');
  // A failure here is swallowed so that the icons still get their colour.
  await bar?.overlay().catch(() => {});
  await bar?.setLightIcons?.({ light: false });
}

function hideSplash(): void {
  nativePlugin('Splash', 'hide')
    ?.hide({ fadeMs: 0 })
    .catch(() => {});
}

function showSplash(): void {
  nativePlugin('Splash', 'show')
    ?.show({ autoHide: false, fadeMs: 0 })
    .catch(() => {});
}

function fail(): void {
  countAll();
  // The splash would cover the message and the retry button.
  hideSplash();
  error().querySelector('p')!.textContent = '进入应用失败，请完全退出后再打开';
  error().hidden = false;
}

type Lookup = ReturnType<typeof findBoot>;
const findBoot = () => lookUpPlugin('LumoraBoot', 'openLivingRoom');

/**
 * `typeOpen` tells two cases apart: "missing" without any plugin, and the type found, such as
 * "undefined", for a plugin that lacks the method.
 */
function describeLack({ via, lacking, registerError }: Lookup) {
  return {
    hasCap: hasBridge() ? 1 : 0,
    via,
    hasBoot: lacking ? 1 : 0,
    hasOpen: 0,
    plugKeys: listedPluginNames().join(',').slice(0, NAMES_LENGTH),
    typeOpen: lacking ? typeof (lacking as { openLivingRoom?: unknown }).openLivingRoom : 'missing',
    ...(registerError && { regErr: registerError }),
  };
}

async function enterApp(): Promise<void> {
  const found = findBoot();
  if (!found.plugin) {
    reportBoot('privacy-gate.accept', { reason: 'no-boot', ...describeLack(found) });
    fail();
    return;
  }
  error().hidden = true;
  closeGate();
  showSplash();
  writeText(ENTRY_KEY, 'privacy', 'session');
  // Counted before the app opens, since a broken copy might not get as far as counting itself.
  // When the answer is true, the update is undone and the app isn't opened from here.
  if (await countStart()) return undoUpdate();
  // Leaving after 2 seconds still calls `leaveUncounted`, after 4 seconds no more.
  setTimeout(countAll, IMPATIENT_MS);
  try {
    // An opening that is rejected and one without an answer in time end alike: a report, then the
    // message with the retry button.
    await within(ANSWER_MS, found.plugin.openLivingRoom());
  } catch (cause) {
    const err = messageOf(cause);
    reportBoot('privacy-gate.accept', { reason: 'open-fail', err });
    fail();
  }
}

function acceptAndEnter(): void {
  const { plugin, via } = findBoot();
  // Without a plugin nothing is reported here, as `enterApp` reports that case itself.
  if (plugin) reportBoot('privacy-gate.accept', { reason: 'ok', via, hasOpen: 1 });
  void enterApp();
}

/**
 * Also the retry button's handler, so it hides an earlier error and asks for the consent again.
 */
async function boot(): Promise<void> {
  error().hidden = true;
  if (!isNativeBridge()) {
    // `replace` leaves no entry in the history, so going back doesn't lead to this page and
    // straight on again.
    location.replace(window.LMR_APP_CONFIG!.remoteUrl);
    return;
  }
  if (await hasConsent()) {
    if (isGateOpen()) reportBoot('privacy-gate.skip', { reason: 'gate-still-on' });
    void enterApp();
    return;
  }
  // The gate opens before the splash goes, so that the page isn't seen without it.
  openGate();
  hideSplash();
}

export function startBootPage(): void {
  drawUnderStatusBar().catch(() => {});
  // Bound before the page is parsed, so that leaving very early is noticed too.
  leaving = onNative('Lifecycle', 'pause', leaveUncounted);
  oncePageParsed(() => {
    bindGate(acceptAndEnter);
    neededElement('boot-retry').addEventListener('click', boot);
    void boot();
  });
}
