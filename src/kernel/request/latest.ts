/**
 * The latest request wins. Whoever awaits asks afterwards whether it is still wanted:
 *
 *   const current = latest.begin();
 *   const answer = await ask();
 *   if (!current()) return;
 */
export interface Latest {
  /** Supersedes every earlier request; the answer tells whether this one is still the newest. */
  begin(): () => boolean;
  /** For whoever belongs to the newest request: whether it still is. */
  watch(): () => boolean;
  /** Drops the answers of all requests under way. */
  drop(): void;
}

export function createLatest(): Latest {
  let newest = 0;
  function watch() {
    const mine = newest;
    return () => mine === newest;
  }
  return {
    begin() {
      newest++;
      return watch();
    },
    watch,
    drop() {
      newest++;
    },
  };
}
