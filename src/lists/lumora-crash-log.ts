import { installCrashLog } from '../kernel/crash-log';
import { runList } from '../kernel/run-list';

runList([installCrashLog]);
