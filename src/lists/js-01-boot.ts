import { installAbortFetch } from '../kernel/abort-fetch';
import { installAppPresence } from '../kernel/app-presence';
import { installAssetBase } from '../kernel/asset-base';
import { installBrokenPictures } from '../kernel/broken-pictures';
import { installCoverLocal } from '../kernel/cover-local';
import { installDurableCache } from '../kernel/durable-cache';
import { installHistorySteps } from '../kernel/history-steps';
import { installLyricFonts } from '../kernel/lyric-fonts';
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
  installAppPresence,
  installDurableCache,
  installCoverLocal,
  installBrokenPictures,
  installLyricFonts,
  installAssetBase,
  installHistorySteps,
  installOverlayStack,
  installAbortFetch,
  installPlayAuthFetch,
]);
