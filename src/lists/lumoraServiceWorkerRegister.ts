/*
 * Hands the page-side service worker registration to runList.
 */
import { installServiceWorkerRegister } from '../kernel/assets/service-worker-register';
import { runList } from '../kernel/run-list';

runList([installServiceWorkerRegister]);
