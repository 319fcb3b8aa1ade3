import { runList } from '../kernel/run-list';
import { installServiceWorkerRegister } from '../kernel/service-worker-register';

runList([installServiceWorkerRegister]);
