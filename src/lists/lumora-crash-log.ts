import { fillGaps } from '../kernel/older-web-views';
import { runList } from '../kernel/run-list';
import { installCrashLog } from '../kernel/telemetry/crash-log';

// The page's first script.
runList([fillGaps, installCrashLog]);
