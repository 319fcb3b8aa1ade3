import { installPlayerRegistries } from '../kernel/part-registries';
import { runList } from '../kernel/run-list';

runList([installPlayerRegistries]);
