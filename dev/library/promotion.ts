// Who brought whom to the app, and what they have paid: plain data. Amounts are in fen.

export const FIRST_INVITATIONS: Record<string, [invitee: string, paid: number][]> = {
  demo: [
    ['demo2', 6800],
    ['拾月', 0],
    ['青简', 19_800],
  ],
  松窗: [['半夏', 6800]],
  老周读诗: [
    ['沈先生', 19_800],
    ['长安故人', 19_800],
    ['东篱', 6800],
    ['石上泉', 2500],
    ['明前茶', 0],
  ],
  陈老师: [
    ['豆豆妈妈', 19_800],
    ['小舟', 6800],
    ['木棉', 6800],
  ],
  阿禾: [['苦楝', 6800]],
};

/** Everyone who is or was a promoter. */
export const FIRST_LEDGERS: { by: string; title: string; paidOut: number }[] = [
  { by: '老周读诗', title: '金牌推荐官', paidOut: 3960 },
  { by: '陈老师', title: '推荐官', paidOut: 0 },
  { by: '阿禾', title: '推荐官', paidOut: 1360 },
];

export const FIRST_APPLICANTS = ['豆豆妈妈', '沈先生', '云中书'];

export const PHONES: [device: string, android: string][] = [
  ['V2309A', '14'],
  ['PJD110', '15'],
  ['M2012K11AC', '12'],
  ['NOH-AN00', '10'],
  ['23127PN0CC', '14'],
];
