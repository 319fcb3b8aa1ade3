/** From loaded scripts to the first screen. Nothing here waits for the network. */

import { isMember, isUnconfirmed, viewer } from '../kernel/account';
import { isNativeApp } from '../kernel/native-bridge';
import { probe } from '../kernel/probe';
import { sentenceOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import { readText } from '../kernel/storage/storage';
import { SESSION_KEY } from '../kernel/storage/stored-keys';
import { wholeNumber } from '../kernel/text/whole-number';
import { toast } from '../kernel/toast';
import type { WorkTrack } from '../kernel/work';
import { loadCategories } from './category-groups';
import { contentApi, type Hub, isTab, libraryApi } from './hub-box';
import { readPersistedWebTab, reportTabRestore } from './web-tab';

const RETRY_MS = 2000;
const PLAYER_LINK_MS = 300;
const VIDEO_LINK_MS = 400;

/** The server could not tell who the user is, or took them for a guest, and yet there is a session. */
const mayBeSignedIn = () => (isUnconfirmed() || !isMember()) && readText(SESSION_KEY) !== '';

function armAuthRetry(hub: Hub): void {
  let last = 0;
  const retry = () => {
    if (document.hidden || Date.now() - last < RETRY_MS || !mayBeSignedIn()) return;
    last = Date.now();
    void hub.refreshProfile(true).then(startSync);
  };
  window.addEventListener('online', retry);
  document.addEventListener('visibilitychange', retry);
}

/** Brings the library of a signed-in user up to date. What fails, the log hears of from there. */
export function startSync(): void {
  if (isMember()) window.LumoraSync?.init().catch(() => {});
}

function startHome(hub: Hub): void {
  const { prefetchWork, playQueue, playHomeWork, openPlaylistFromHome } = hub;
  if (isNativeApp() && !document.querySelector('#home-work-grid .home-work-item')) {
    window.LmrHomeChromeReady?.setShellLoading(true);
  }
  window.LmrHomeShell?.init({
    api: contentApi(),
    libraryApi: libraryApi(),
    toast,
    playWork: playHomeWork,
    prefetchWork,
    playQueue,
    openPlaylist: openPlaylistFromHome,
    openLibrary: () => hub.openLibraryFrom('home'),
  });
  hub.notifyHomePlaying();
}

/** What the address asks for, then where the user was, then home. */
function chooseTab(hub: Hub, address: URLSearchParams): string {
  const asked = address.get('tab') ?? '';
  const query = address.get('q') || address.get('info') || '';
  const kept = readPersistedWebTab();
  const resumed = window.LmrOverlayStack!.consumeResumeTab();
  if (asked === 'search' || query) {
    hub.openSearchPage(query);
    return 'search';
  }
  if (asked === 'categories') {
    void hub.switchTab('home');
    window.LmrHomeShell?.goToPage?.('genre');
    return 'home';
  }
  const tab = kept === 'discover' ? kept : ([asked, kept, resumed].find(isTab) ?? 'home');
  void hub.switchTab(tab);
  return tab;
}

async function linkedWork(id: number): Promise<WorkTrack> {
  const url = `${contentApi()}/work.php?id=${id}&include_lyrics=1`;
  const answer = await window.LumoraNativeApp!.fetchJson<ServerAnswer & { work?: WorkTrack }>(url);
  if (!answer?.work) throw new Error(answer?.message);
  return answer.work;
}

/** Most browsers keep it silent until the first tap: then it waits there, with its play button. */
export async function showLinkedWork(hub: Hub, work: WorkTrack): Promise<void> {
  const playing = hub.playHomeWork(work);
  if (!hub.guestMustLogin(work)) hub.openFullPlayer();
  await playing;
}

async function playLinkedWork(hub: Hub, id: number): Promise<void> {
  try {
    const isWanted = hub.player.wishes.begin();
    const work = await linkedWork(id);
    if (!isWanted()) return;
    // Not in place of what the user has chosen meanwhile.
    if (hub.player.wantsPlaying()) return;
    await showLinkedWork(hub, work);
  } catch (error) {
    // Otherwise the home page passes for what the link led to.
    toast(`打开失败：${sentenceOf(error, '没有找到作品')}`);
  }
}

function followLinks(hub: Hub, address: URLSearchParams): void {
  const idOf = (name: string) => wholeNumber(address.get(name));
  if (address.get('need_login') === '1' && !isMember()) {
    void hub.switchTab('profile');
    hub.openLogin();
  }
  if (address.get('view') === 'player') setTimeout(hub.openFullPlayer, PLAYER_LINK_MS);
  const video = idOf('video');
  if (video > 0) setTimeout(() => window.LmrVideoPager!.openId(video), VIDEO_LINK_MS);
  const work = idOf('id');
  if (work > 0) void playLinkedWork(hub, work);
}

export function bootHub(hub: Hub): void {
  const app = window.LumoraNativeApp;
  const address = new URLSearchParams(location.search);
  document.documentElement.classList.toggle('lmr-web', !isNativeApp());
  if (isMember()) hub.applyProfileView(true, viewer());
  armAuthRetry(hub);
  // The home page asks for its first blocks while it starts; only the page in view need not wait.
  window.LmrFetchLane?.setFocus('home');
  startHome(hub);
  window.LumoraAudioCache?.init().catch(() => {});
  window.LumoraLibrary?.init();
  void hub.refreshProfile().then(startSync);
  void loadCategories(hub);
  probe('home.boot', { reason: 'parallel', key: 'boot' });
  app?.revealHomeAfterPaint();
  const tab = chooseTab(hub, address);
  reportTabRestore(tab);
  app?.scheduleProfileRefreshEnter();
  followLinks(hub, address);
}
