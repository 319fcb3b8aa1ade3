import { installServiceWorker } from '../kernel/service-worker';

installServiceWorker(self as unknown as Parameters<typeof installServiceWorker>[0]);
