/*
 * Serves the owner's lists of users, promoters and applicants, and the promoters' own figures.
 * Invitations, ledgers and applications live in one stored `promotion` part, while the promoter
 * mark itself sits on the account. Money is never stored as a balance: what is earned is computed
 * from the invitations, and the ledger holds only the total paid so far. Each handler checks the
 * caller's right through `need` before it reads or changes anything.
 */
import { FIRST_APPLICANTS, FIRST_INVITATIONS, FIRST_LEDGERS, PHONES } from '../../library/promotion';
import { type Account, isAdmin, isOwner } from '../accounts';
import { type Exchange, Refusal } from '../exchange';
import type { Server } from '../server';
import { hoursAgo } from '../times';

const PAGE_SIZE = 20;
/** A promoter's share of what their invitees pay. */
const COMMISSION = 0.2;

/** Amounts are in fen. */
interface Promotion {
  invitations: { by: number; userId: number; paid: number }[];
  /** User id → what that promoter has been paid. */
  ledgers: Record<number, { title: string; paidOut: number }>;
  /**
   * Holds the open applications only; approval takes an entry out.
   */
  applications: { id: number; userId: number }[];
}

/**
 * For display only, as it returns text: 1234 fen become `12.34`. Sums have to be done in fen
 * beforehand.
 */
const yuan = (fen: number) => (fen / 100).toFixed(2);
/**
 * Cuts an ISO time to whole seconds and puts a space for the `T`. The fixed width lets such texts
 * be sorted as text.
 */
const timeText = (hours: number) => hoursAgo(hours).slice(0, 19).replace('T', ' ');

/** Accounts keep no dates, so these are made up from the id. */
const datesOf = ({ id }: Account) => ({
  registered_at: timeText(Math.max(1, 12_000 - id * 293.37)),
  last_active: timeText(((id - 1) * 7.31) % 120),
});

/**
 * Throws unless the user has the right, so code after the call can rely on it. It returns the user
 * for handlers that go on with them.
 */
function need(exchange: Exchange, hasRight: (account: Account) => boolean): Account {
  const user = exchange.needUser();
  if (!hasRight(user)) throw new Refusal('没有权限');
  return user;
}

function pageOf<T>(rows: T[], { query }: Exchange) {
  // Page 2 starts at row 20, and a page below 1 counts as 1. `total` counts the rows before the
  // cut.
  const from = (Math.max(1, query.number('page', 1)) - 1) * PAGE_SIZE;
  return {
    success: true,
    total: rows.length,
    page_size: PAGE_SIZE,
    items: rows.slice(from, from + PAGE_SIZE),
  };
}

/** The owner's lists of users and promoters, and the money that promoters earn. */
export function staffRoutes({ on, store, accounts }: Server): void {
  // A name without an account becomes id 0 and does not stop the start.
  const idOf = (name: string) => accounts.byName(name)?.id ?? 0;
  const data = store.part<Promotion>('promotion', () => ({
    invitations: Object.entries(FIRST_INVITATIONS).flatMap(([by, invitees]) =>
      invitees.map(([name, paid]) => ({ by: idOf(by), userId: idOf(name), paid })),
    ),
    ledgers: Object.fromEntries(FIRST_LEDGERS.map(({ by, ...ledger }) => [idOf(by), ledger])),
    applications: FIRST_APPLICANTS.map((name, index) => ({ id: index + 1, userId: idOf(name) })),
  }));

  const invitedBy = ({ id }: Account) => data.invitations.filter(({ by }) => by === id);
  // Whoever has a ledger stays listed after losing the mark, so that money still due can be paid;
  // the list shows them as `resigned`.
  const promoters = () => accounts.all.filter(({ id, isPromoter }) => isPromoter || data.ledgers[id]);

  function moneyOf(account: Account) {
    const { title = '推荐官', paidOut = 0 } = data.ledgers[account.id] ?? {};
    const brought = invitedBy(account).reduce((sum, { paid }) => sum + paid, 0);
    // Invitees who paid 10000 and 2500 fen bring 12500, of which 2500 are earned. Rounding keeps
    // whole fen: 1234 brought give 247, not 246.8.
    return { title, paidOut, brought, earned: Math.round(brought * COMMISSION) };
  }

  function figuresOf(account: Account) {
    const { title, paidOut, brought, earned } = moneyOf(account);
    return {
      title: account.promoterTitle || title,
      perf_direct: yuan(brought),
      commission: yuan(earned),
      pending_pay: yuan(earned - paidOut),
      paid_out: yuan(paidOut),
    };
  }

  on.get('api/app-users.php', exchange => {
    need(exchange, isOwner);
    const rows = accounts.all.map(account => {
      const { id, nickname, level } = account;
      const [device, android_release] = PHONES[id % PHONES.length]!;
      // Worked out from the id, so a member shows the same values on each call: id 5 has `1.0.0`,
      // revision 10 and, below, 35 % 11 = 2 reports.
      const versions = { app_version: id % 4 ? '1.0.0' : '0.9.6', ota_revision: String(12 - (id % 3)) };
      const phone = { device, android_release, report_count: (id * 7) % 11 };
      return { user_id: id, nickname, user_level: level, ...versions, ...phone, ...datesOf(account) };
    });
    // Sorts by latest activity before the page is cut, or each page would be ordered only within
    // itself. `rows` is a fresh array, so sorting in place leaves the accounts' order alone.
    return pageOf(
      rows.sort((a, b) => b.last_active.localeCompare(a.last_active)),
      exchange,
    );
  });

  on.get('api/list-invitees.php', exchange => {
    const user = need(exchange, account => isAdmin(account) || account.isPromoter);
    // Invitations whose account is not found are left out.
    const items = invitedBy(user).flatMap(({ userId, paid }) => {
      const account = accounts.byId(userId);
      if (!account) return [];
      const { registered_at } = datesOf(account);
      return {
        referee_name: account.nickname,
        registered_at,
        user_level: account.level,
        paid_total: yuan(paid),
      };
    });
    return { success: true, items };
  });

  on.get('api/promoter-list.php', exchange => {
    need(exchange, isOwner);
    const rows = promoters().map(account => ({
      user_id: account.id,
      username: account.nickname,
      resigned: !account.isPromoter,
      ...figuresOf(account),
    }));
    return pageOf(rows, exchange);
  });

  on.post('api/promoter-payout.php', exchange => {
    need(exchange, isOwner);
    const account = promoters().find(({ id }) => id === exchange.body.number('user_id'));
    if (!account) throw new Refusal('推荐官不存在');
    const { title, paidOut, earned } = moneyOf(account);
    if (earned <= paidOut) throw new Refusal('没有待发放的金额');
    // Records the new total, not the sum of this payout: with 2500 earned and 1000 paid, 1500 were
    // due and 2500 is stored. A second call then finds nothing due and is refused, until invitees
    // bring more.
    data.ledgers[account.id] = { title, paidOut: earned };
    return { success: true };
  });

  // Asks for the mark itself, so a resigned promoter is refused here although the owner still sees
  // them in the list.
  on.get('api/promoter-mine.php', exchange => ({
    success: true,
    item: figuresOf(need(exchange, account => account.isPromoter)),
  }));

  on.get('api/promoter-applies.php', exchange => {
    need(exchange, isOwner);
    // Applicants who have become promoters by another way are hidden, but their application stays
    // stored.
    const items = data.applications.flatMap(({ id, userId }) => {
      const account = accounts.byId(userId);
      return account && !account.isPromoter ? { id, username: account.nickname, ...datesOf(account) } : [];
    });
    return { success: true, items };
  });

  on.post('api/promoter-apply-approve.php', exchange => {
    need(exchange, isOwner);
    const application = data.applications.find(({ id }) => id === exchange.body.number('id'));
    const account = application && accounts.byId(application.userId);
    // One refusal covers both an application that is gone and an applicant without an account.
    if (!account) throw new Refusal('这条申请已处理');
    account.isPromoter = true;
    // Taking the application out is what makes a second approval fail.
    data.applications = data.applications.filter(other => other !== application);
    return { success: true };
  });
}
