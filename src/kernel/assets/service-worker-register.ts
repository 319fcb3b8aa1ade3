/*
 * Registers the service worker once the page has loaded, rested and been shown, then sends it the
 * address of the site's file list. The steps run strictly in turn, because the message needs an
 * active worker to go to. Nothing happens unless the page has set its settings object before the
 * install function runs.
 */
import { pause } from '../pause';
import { whenIdle } from '../when-idle';
import type { SyncMessage } from './service-worker';

declare global {
  interface Window {
    /** Set by the page of the web site that wants the worker. */
    __LMR_SW__?: { enabled?: boolean; swUrl: string; manifestUrl?: string };
    /**
     * Joined straight to the origin, so it begins with a slash. It ends with one too, as in
     * "/lumora/", or its last folder would be lost when file names are resolved against it.
     */
    __LMR_WEB_BASE?: string;
  }
}

const AFTER_LOAD_MS = 4000;
const IDLE_LIMIT_MS = 8000;
const NO_IDLE_MS = 2500;

function pageLoaded(): Promise<void> {
  if (document.readyState === 'complete') return Promise.resolve();
  return new Promise(resolve => window.addEventListener('load', () => resolve(), { once: true }));
}

function pageShown(): Promise<void> {
  if (!document.hidden) return Promise.resolve();
  return new Promise(resolve => {
    // The event also fires when the page gets hidden, so the listener stays until the page is
    // really visible.
    const look = () => {
      if (document.hidden) return;
      document.removeEventListener('visibilitychange', look);
      resolve();
    };
    document.addEventListener('visibilitychange', look);
  });
}

function activated(registration: ServiceWorkerRegistration): Promise<void> {
  // An active worker, even an older one, can take the message, so the wait is for a first
  // installation.
  const coming = registration.installing ?? registration.waiting;
  if (registration.active || !coming) return Promise.resolve();
  return new Promise(resolve => {
    coming.addEventListener('statechange', () => {
      if (coming.state === 'activated') resolve();
    });
  });
}

/** Late and out of the way: the first visit needs the network for itself. */
async function register({ swUrl, manifestUrl }: NonNullable<Window['__LMR_SW__']>): Promise<void> {
  await pageLoaded();
  await pause(AFTER_LOAD_MS);
  await pageShown();
  const registration = await navigator.serviceWorker.register(new URL(swUrl, location.href));
  await activated(registration);
  await whenIdle(IDLE_LIMIT_MS, NO_IDLE_MS);
  // Without a list the worker still runs and fills its caches from the requests it sees.
  if (!manifestUrl) return;
  const message: SyncMessage = {
    type: 'LMR_SYNC_MANIFEST',
    manifestUrl: new URL(manifestUrl, location.href).href,
    baseUrl: location.origin + (window.__LMR_WEB_BASE || '/lumora/'),
  };
  // Read again here, since a first worker becomes active only during the waits above.
  registration.active?.postMessage(message);
}

export function installServiceWorkerRegister(): void {
  const wanted = window.__LMR_SW__;
  // A missing "enabled" counts as yes; just an explicit false turns the worker off.
  if (!wanted || wanted.enabled === false || !navigator.serviceWorker || !window.caches) return;
  register(wanted).catch(() => {
    // The site works without its worker.
  });
}
