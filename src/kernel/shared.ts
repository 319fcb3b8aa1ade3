/**
 * The helpers that most lists use, and what the player's late script shares with its list.
 * The first list carries them for the others: see `scripts/shared-kernel.ts`.
 */
export * from '../player-shell/mode/mode-spec';
export * from '../player-shell/sheets/over-player';
export * from './account';
export * from './assets/asset-base';
export * from './build-settings';
export * from './element';
export * from './history/covering-screens';
export * from './history/history-steps';
export * from './html';
export * from './is-plain-object';
export * from './late-room';
export * from './load-script';
export * from './native-bridge';
export * from './once-page-parsed';
export * from './open-island';
export * from './page-events';
export * from './pager';
export * from './part-registry';
export * from './probe';
export * from './renew-children';
export * from './request/commit-newest';
export * from './request/latest';
export * from './request/mend-answer';
export * from './request/message-of';
export * from './request/own-servers';
export * from './request/request';
export * from './request/shared-runs';
export * from './request/within';
export * from './run-list';
export * from './storage/storage';
export * from './tab-strip';
export * from './text/ragged';
export * from './throw-later';
export * from './when-idle';
export * from './work';
