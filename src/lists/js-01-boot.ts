/*
 * Boots the page's kernel: it publishes the shared helpers on window, then hands runList the
 * installers for configuration, registries, storage, assets, history, layers and requests. The
 * shell script's inclusion stands last in the list, after the request wrappers.
 */
import { installAssetBase } from '../kernel/assets/asset-base';
import { installBrokenPictures } from '../kernel/assets/broken-pictures';
import { installCoverLocal } from '../kernel/assets/cover-local';
import { installDurableCache } from '../kernel/assets/durable-cache';
import { installLyricFonts } from '../kernel/assets/lyric-fonts';
import { installHistorySteps } from '../kernel/history/history-steps';
import { installPageConfig } from '../kernel/page-config';
import { installPartRegistries } from '../kernel/part-registries';
import { installPeriodTable } from '../kernel/period-table';
import { installAbortFetch } from '../kernel/request/abort-fetch';
import { installPlayAuthFetch } from '../kernel/request/play-auth-fetch';
import { runList } from '../kernel/run-list';
import { installStateWrite } from '../kernel/storage/state-write';
import { installAppPresence } from '../kernel/telemetry/app-presence';
import { includeShellScript } from '../native/in-shell';
import { installLayers } from '../native/layers/overlay-stack';
import * as shared from './shared';

// The helpers go on window before the list starts, so an installer that looks for __lmrKernel
// finds it. The imports above are evaluated earlier still, so their top-level code can't count on
// it.
Object.assign(window, { __lmrKernel: shared });

runList([
  installPageConfig,
  installPartRegistries,
  installPeriodTable,
  installStateWrite,
  installAppPresence,
  installDurableCache,
  installCoverLocal,
  installBrokenPictures,
  installLyricFonts,
  installAssetBase,
  installHistorySteps,
  installLayers,
  installAbortFetch,
  installPlayAuthFetch,
  includeShellScript,
]);
