/*
 * Hands runList the installers for offline storage, play progress, syncing and the work lists.
 * Storage and progress stand ahead of the sync engine, and the library comes last, after the list
 * pages, user works and paging.
 */
import { runList } from '../kernel/run-list';
import { installLibrary } from '../sync/library';
import { installListPagesEntry } from '../sync/list-pages-entry';
import { installOfflineStore } from '../sync/offline-store';
import { installPlayProgress } from '../sync/play-progress';
import { installProgressKeep } from '../sync/progress-keep-setting';
import { installSyncEngine } from '../sync/sync-engine';
import { installUserWorks } from '../sync/user-works';
import { installWorkListPaging } from '../sync/work-list-paging';

runList([
  installOfflineStore,
  installPlayProgress,
  installProgressKeep,
  installSyncEngine,
  installListPagesEntry,
  installUserWorks,
  installWorkListPaging,
  installLibrary,
]);
