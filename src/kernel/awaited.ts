/**
 * Facades that rooms call although the room that makes them doesn't stand yet: each with just the
 * members that are called. Who builds the room declares the facade there and takes its entry away here.
 */
import type { DiscoverRankRow, RankAction, RankLook } from '../discover/rank-pages';

declare global {
  interface Window {
    LmrViewDiscoverBridge?: {
      forDiscover(): {
        active(): boolean;
        setHandlers(handlers: Record<'openEntity' | 'playWork' | 'prefetchWork', RankAction>): void;
        setRank(kind: string, rows: DiscoverRankRow[], look: RankLook): boolean;
      };
    };
  }
}
