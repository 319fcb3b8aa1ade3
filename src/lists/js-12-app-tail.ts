import { installIslands } from '../islands/install-islands';
import { installViewRuntime } from '../islands/view-runtime';
import { runList } from '../kernel/run-list';

runList([installViewRuntime, installIslands]);
