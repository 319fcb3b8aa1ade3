import { runList } from '../kernel/run-list';
import { installStateWrite } from '../kernel/state-write';

runList([installStateWrite]);
