import { installHistorySteps } from '../kernel/history-steps';
import { runList } from '../kernel/run-list';
import { installOverlayStack } from '../native/overlay-stack';

runList([installHistorySteps, installOverlayStack]);
