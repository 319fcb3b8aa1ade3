import { installCrashLog } from '../kernel/crash-log';
import { fillGaps } from '../kernel/older-web-views';
import { runList } from '../kernel/run-list';

// The page's first script.
runList([fillGaps, installCrashLog]);
