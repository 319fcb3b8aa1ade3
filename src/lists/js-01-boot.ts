import { installAbortFetch } from '../kernel/abort-fetch';
import { installHistorySteps } from '../kernel/history-steps';
import { installPageConfig } from '../kernel/page-config';
import { installPartRegistries } from '../kernel/part-registries';
import { installPeriodTable } from '../kernel/period-table';
import { installPlayAuthFetch } from '../kernel/play-auth-fetch';
import { runList } from '../kernel/run-list';
import { installOverlayStack } from '../native/overlay-stack';

runList([
  installPageConfig,
  installPartRegistries,
  installPeriodTable,
  installHistorySteps,
  installOverlayStack,
  installAbortFetch,
  installPlayAuthFetch,
]);
