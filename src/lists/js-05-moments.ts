import { runList } from '../kernel/run-list';
import { installMoments } from '../moments/moments-entry';

runList([installMoments]);
