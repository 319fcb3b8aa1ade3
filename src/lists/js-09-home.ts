import { installHomeShell } from '../home/home-shell';
import { runList } from '../kernel/run-list';

runList([installHomeShell]);
