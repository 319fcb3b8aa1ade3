import { randomBytes, randomInt, scryptSync, timingSafeEqual } from 'node:crypto';
import { FIRST_MEMBER, MEMBERS } from '../library/members';
import type { Store } from './store';

export interface Account {
  id: number;
  username: string;
  nickname: string;
  /** Salt and hash; empty until the first password is set. */
  password: string;
  phone: string;
  email: string;
  /** 会员, 编辑, 管理员, 站长 or a promoter's level. */
  level: string;
  /** File below /avatar/. */
  avatar: string;
  signature: string;
  dmAllow: 'all' | 'system';
  isPromoter: boolean;
  promoterTitle: string;
  /** Name of the bound WeChat account; empty without one. */
  wechat: string;
}

/** Smaller ids belong to the sample community. */
const FIRST_NEW_ID = 1000;
/** Hash of "lumora-demo", kept ready because hashing would slow down every start. */
const SAMPLE_PASSWORD = 'sample:f030bde50921a9c776c87f58c69471670430d0af984c263a638a78ff4bbd6859';
/** One for each role. */
const WITH_PASSWORD = ['demo', 'demo2', '松窗', '小满', '老周读诗'];
/** Has two accounts, as happens to people who sign up again. */
const SHARED_PHONE = '13900000001';
const SHARING = ['归舟', '南枝'];

type Sample = Partial<Account> & Pick<Account, 'id' | 'username'>;
const SAMPLES: Sample[] = [
  {
    id: 1,
    username: 'demo',
    nickname: '听雨轩主',
    phone: '13800000001',
    level: '站长',
    signature: '半亩方塘一鉴开',
  },
  { id: 2, username: 'demo2', nickname: '采薇', phone: '13800000002', signature: '今夜月明人尽望' },
  ...MEMBERS.map(
    ([username, signature, role = '会员'], index): Sample => ({
      id: FIRST_MEMBER + index,
      username,
      signature,
      level: role === '推荐官' ? '会员' : role,
      isPromoter: role === '推荐官',
      phone: SHARING.includes(username) ? SHARED_PHONE : '',
    }),
  ),
];

interface Data {
  accounts: Account[];
  /** Session id → account id. */
  sessions: Record<string, number>;
}

/** Who exists and who is signed in. Every sign-in makes a session of its own and leaves the older ones valid. */
export class Accounts {
  private readonly data: Data;

  constructor(store: Store) {
    this.data = store.part('accounts', () => ({ accounts: [], sessions: {} }));
    for (const sample of SAMPLES) {
      if (this.byId(sample.id)) continue;
      const password = WITH_PASSWORD.includes(sample.username) ? SAMPLE_PASSWORD : '';
      this.data.accounts.push(newAccount({ ...sample, password }));
    }
  }

  get all(): readonly Account[] {
    return this.data.accounts;
  }

  byId(id: number): Account | null {
    return this.data.accounts.find(account => account.id === id) ?? null;
  }

  byName(username: string): Account | null {
    return this.data.accounts.find(account => account.username === username) ?? null;
  }

  byPhone(phone: string): Account | null {
    return (phone && this.data.accounts.find(account => account.phone === phone)) || null;
  }

  bySession(session: string): Account | null {
    return Object.hasOwn(this.data.sessions, session) ? this.byId(this.data.sessions[session]!) : null;
  }

  allByPhone(phone: string): Account[] {
    return phone ? this.data.accounts.filter(account => account.phone === phone) : [];
  }

  byWechat(name: string): Account | null {
    return (name && this.data.accounts.find(account => account.wechat === name)) || null;
  }

  /** Who someone is to the others, as it stands beside all that they write. */
  card(id: number) {
    const account = this.byId(id);
    return {
      user_id: id,
      username: account?.nickname ?? '已注销用户',
      avatar: account?.avatar ?? '',
      user_level: account?.isPromoter && account.level === '会员' ? '推荐官' : (account?.level ?? ''),
    };
  }

  create(fields: Partial<Account> & { username: string }): Account {
    const id = Math.max(FIRST_NEW_ID, ...this.data.accounts.map(account => account.id + 1));
    const account = newAccount({ id, ...fields });
    this.data.accounts.push(account);
    return account;
  }

  remove(account: Account): void {
    this.data.accounts = this.data.accounts.filter(({ id }) => id !== account.id);
    for (const [session, id] of Object.entries(this.data.sessions)) {
      if (id === account.id) delete this.data.sessions[session];
    }
  }

  signIn(account: Account): string {
    const session = randomBytes(16).toString('hex');
    this.data.sessions[session] = account.id;
    return session;
  }

  signOut(session: string): void {
    delete this.data.sessions[session];
  }
}

function newAccount(fields: Partial<Account> & Pick<Account, 'id' | 'username'>): Account {
  return {
    nickname: fields.username,
    password: '',
    phone: '',
    email: '',
    level: '会员',
    avatar: `${fields.id}.webp`,
    signature: '',
    dmAllow: 'all',
    isPromoter: false,
    promoterTitle: '',
    wechat: '',
    ...fields,
  };
}

export function isOwner(account: Account | null): boolean {
  return account?.level === '站长';
}

/** Look after the place and its members. */
export function isAdmin(account: Account | null): boolean {
  return isOwner(account) || account?.level === '管理员';
}

/** Choose what the place shows. */
export function isStaff(account: Account | null): boolean {
  return isAdmin(account) || account?.level === '编辑';
}

/** For whoever has chosen no name. The app knows such names by their form and offers to change them. */
export function givenName(phone: string): string {
  return `读书人${randomInt(10, 100)}${phone.slice(-4)}`;
}

export function hashPassword(password: string): string {
  const salt = randomBytes(8).toString('hex');
  return `${salt}:${scryptSync(password, salt, 32).toString('hex')}`;
}

export function passwordFits(account: Account, password: string): boolean {
  const [salt, hash] = account.password.split(':');
  if (!salt || !hash) return false;
  return timingSafeEqual(scryptSync(password, salt, 32), Buffer.from(hash, 'hex'));
}
