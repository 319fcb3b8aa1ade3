import { fakeServer, type SentRequest } from '../../test/fake-server';
import { mountMarkup } from '../../test/page';
import type { HomeContext } from '../content/home-context';
import { resolveAsset } from '../kernel/assets/asset-base';
import { installAbortFetch } from '../kernel/request/abort-fetch';
import { installStateWrite } from '../kernel/storage/state-write';
import type { WorkTrack } from '../kernel/work';
import { installFetchAbort } from '../lanes/fetch-abort';
import { installFetchLane } from '../lanes/fetch-lane';
import { installPageCache } from '../lanes/page-cache';
import { installPageDirect } from '../lanes/page-direct';
import { installFirstPaintGate } from './first-paint-gate';
import { installHomeDirectories } from './home-directories';
import { installHomeShell } from './home-shell';

const realFetch = window.fetch.bind(window);

/** What the open page has yet to do. */
const timers: number[] = [];
const realTimeout = window.setTimeout.bind(window);
window.setTimeout = ((...args: Parameters<typeof realTimeout>) => {
  const timer = realTimeout(...args);
  timers.push(timer);
  return timer;
}) as typeof window.setTimeout;

export const works = (from: number, count: number): WorkTrack[] =>
  Array.from({ length: count }, (_, at) => ({ id: from + at, title: `第${from + at}篇` }));

/** The works that the grid shows. */
export const shownWorks = () =>
  [...document.querySelectorAll<HTMLElement>('#home-work-grid .home-work-item')].map(cell =>
    Number(cell.dataset['workId']),
  );

export const byId = (id: string) => document.getElementById(id)!;

/** Empties what earlier visits have stored. Some of it is written only when the page is left. */
export function forgetVisits(): void {
  dispatchEvent(new Event('pagehide'));
  localStorage.clear();
  sessionStorage.clear();
}

/** What the home page asked of the app, and of the server. */
export interface OpenedHome {
  sent: SentRequest[];
  /** The work that was tapped, and how many there are in its list. */
  played: [id: WorkTrack['id'], count: number][];
  told: string[];
  asked(part: string): URLSearchParams[];
}

/** Starts the home page on a server that has nothing but what the routes give. */
export async function openHome(routes: Parameters<typeof fakeServer>[0]): Promise<OpenedHome> {
  // Requests from timers of the page before would count as this page's.
  for (const timer of timers.splice(0)) clearTimeout(timer);
  await Promise.all(['category-nav', 'home', 'catalog'].map(name => mountMarkup(`home/${name}.html`)));
  document.documentElement.classList.add('lmr-tab-home');
  const sent = fakeServer({
    // A second start in the same test needs the page again.
    '/lumora/markup/': ({ url }) => realFetch(url),
    ...routes,
    'api/': { success: true, items: [], slideshow: [] },
  });
  window.resolveZanferAsset = resolveAsset;
  const loaded = ['home-directories.js', 'video-pager.js'];
  window.__lmrScripts = new Map(loaded.map(name => [name, Promise.resolve()]));
  Object.assign(window, { LMR_CONTENT_CONFIG: { contentScriptBase: '', mediaBase: '' } });
  for (const install of [
    installStateWrite,
    installAbortFetch,
    installFetchAbort,
    installPageDirect,
    installPageCache,
    installFetchLane,
    installFirstPaintGate,
    installHomeShell,
  ]) {
    install();
  }
  window.LmrFetchLane!.setFocus('home');

  const played: OpenedHome['played'] = [];
  const told: string[] = [];
  const context: Partial<HomeContext> = {
    api: '/api/content',
    libraryApi: '/api/library',
    toast: message => void told.push(String(message)),
    prefetchWork() {},
    async playQueue(items, index) {
      played.push([items[index]!.id, items.length]);
      return true;
    },
    async playWork({ id }) {
      played.push([id, 1]);
      return true;
    },
  };
  window.LmrHomeShell!.init(context as HomeContext);
  installHomeDirectories();
  const asked = (part: string) =>
    sent.filter(({ url }) => url.includes(part)).map(({ url }) => new URL(url).searchParams);
  return { sent, played, told, asked };
}
