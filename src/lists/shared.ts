/**
 * The helpers that most lists use, and what the player's late script shares with its list.
 * The first list carries them for the others: see `scripts/shared-kernel.ts`.
 */
export * from '../kernel/account';
export * from '../kernel/assets/asset-base';
export * from '../kernel/build-settings';
export * from '../kernel/drafts';
export * from '../kernel/element';
export * from '../kernel/history/covering-screens';
export * from '../kernel/history/history-steps';
export * from '../kernel/html';
export * from '../kernel/is-plain-object';
export * from '../kernel/late-room';
export * from '../kernel/load-script';
export * from '../kernel/native-bridge';
export * from '../kernel/once-page-parsed';
export * from '../kernel/open-island';
export * from '../kernel/page-events';
export * from '../kernel/pager';
export * from '../kernel/part-registry';
export * from '../kernel/probe';
export * from '../kernel/renew-children';
export * from '../kernel/request/commit-newest';
export * from '../kernel/request/latest';
export * from '../kernel/request/mend-answer';
export * from '../kernel/request/message-of';
export * from '../kernel/request/own-servers';
export * from '../kernel/request/request';
export * from '../kernel/request/send-once';
export * from '../kernel/request/shared-runs';
export * from '../kernel/request/within';
export * from '../kernel/retry-line';
export * from '../kernel/run-list';
export * from '../kernel/storage/storage';
export * from '../kernel/tab-strip';
export * from '../kernel/text/ragged';
export * from '../kernel/throw-later';
export * from '../kernel/when-idle';
export * from '../kernel/work';
export * from '../player-shell/mode/mode-spec';
export * from '../player-shell/sheets/over-player';
