/*
 * Runs the service worker's installer on the worker's global scope.
 */
import { installServiceWorker } from '../kernel/assets/service-worker';

// The cast changes the type of self alone; the same object is passed at run time.
installServiceWorker(self as unknown as Parameters<typeof installServiceWorker>[0]);
