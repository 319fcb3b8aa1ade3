import { installHomeShell } from '../home/home-shell';
import { runList } from '../kernel/run-list';
import { installHomeVideo } from '../video-pager/home-feed';
import { installVideoPager } from '../video-pager/pager-facade';

runList([installHomeShell, installVideoPager, installHomeVideo]);
