import { installHistorySteps } from '../kernel/history-steps';
import { runList } from '../kernel/run-list';

runList([installHistorySteps]);
