import { runList } from '../kernel/run-list';
import { installExpandProbe, installPageProbes } from '../native-player/accept/page-probes';

runList([installPageProbes, installExpandProbe]);
