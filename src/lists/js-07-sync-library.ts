import { runList } from '../kernel/run-list';

runList([]);
