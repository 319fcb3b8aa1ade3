/** The spans of time that statistics are told for, and what they count. */

/** Range → how labels begin. */
export const RANGES = { today: '今日', '7d': '7日', '30d': '30日', all: '累计' } as const;
export type Range = keyof typeof RANGES;

export const KINDS = ['listening', 'online'] as const;
export type Kind = (typeof KINDS)[number];

/** "7日在线" */
export const labelOf = (range: Range, kind: Kind): string =>
  `${RANGES[range]}${kind === 'online' ? '在线' : '收听'}`;
