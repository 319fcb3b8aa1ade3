/*
 * Runs the account code against a fake server and a fake phone bridge, and checks that the
 * signed-in user, the page's own data, the remembered record and the stored session agree after
 * every kind of change. Before each test the storage is emptied, the vault renewed and the modules
 * installed afresh. Requests pass through `network`, which a test replaces to lose, delay or alter
 * answers. Most scenarios end by comparing `everywhere()` with `madeFor(id)` for a user, or with
 * an undefined user and an empty session for a guest. Calling `start()` again within a test plays
 * a restart.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { fakeServer, type SentRequest } from '../../../test/fake-server';
import { watchAccount } from '../../kernel/account';
import { onAccountChange } from '../../kernel/page-events';
import { readText } from '../../kernel/storage/storage';
import { SESSION_KEY } from '../../kernel/storage/stored-keys';
import { createSyncEngine } from '../../sync/sync-engine';
import { installNativeConfig } from '../native-config';
import { installDeviceAccounts } from './device-accounts';
import { installServerSession } from './server-session';
import { installSignIn } from './sign-in';
import { followOtherTabs, installUserBootstrap } from './user-bootstrap';

/**
 * Users by session, as the server knows them. Only the first may view the site's statistics, which
 * makes that right a good trace to look for after a switch to the second.
 */
const USERS: Record<string, object> = {
  'session-1': { logged_in: true, id: 1, username: 'demo', level: '站长', can_view_site_stats: true },
  'session-2': { logged_in: true, id: 2, username: 'demo2', level: '会员' },
};
/**
 * The server's yes to a sign-in. It carries less than USERS does: no `can_view_site_stats`, and
 * the level 会员 for both, so anything beyond that must have come from a later app-state answer.
 */
const answerOf = (id: number) => ({
  success: true,
  native_session: `session-${id}`,
  data: { user_id: id, username: id === 1 ? 'demo' : 'demo2', user_level: '会员' },
});

let sent: SentRequest[];
/**
 * Backs the fake Vault plugin. `start()` leaves it alone, so what is put there outlives a restart
 * within the same test.
 */
let vault: Map<string, string>;
/** What stands between the page and the server: replaced by the tests that need a poor network. */
let network: (pass: () => Response) => Promise<Response>;

/**
 * The session header alone decides who is asking. With `session-2` the state names user 2 and
 * repeats the session; with an unknown one such as `ended` it names a guest, and `native_session`
 * is undefined and so drops out of the JSON. Requests for anything but the app state just succeed.
 */
function answer({ url, headers }: SentRequest): Response {
  const user = USERS[headers.get('X-Lumora-Session') ?? ''];
  const native_session = user && headers.get('X-Lumora-Session');
  const state = { success: true, user: user ?? { logged_in: false }, native_session };
  return Response.json(url.endsWith('app-state.php') ? state : { success: true });
}

/**
 * Installs the modules over whatever storage and vault hold. It doesn't clear
 * `window.LMR_BOOTSTRAP`, so a test that wants the page's memory gone must do that first.
 */
function start(): void {
  installNativeConfig();
  installServerSession();
  installUserBootstrap();
  installDeviceAccounts();
  installSignIn();
}

/**
 * Fails as `fetch` does without a connection: by a rejected promise with a TypeError, not by a
 * response with an error status.
 */
const lost = () => Promise.reject(new TypeError('Failed to fetch'));
const last = () => sent[sent.length - 1]!;
const auth = () => window.LmrNativeAuth!;
const accounts = () => window.LmrNativeAccounts!;
/**
 * The four places that must speak of the same person, read anew at each call. For a guest `user`
 * is undefined, `page` is 0 and `session` is empty.
 */
const everywhere = () => ({
  user: auth().currentUser().id,
  page: window.LMR_SERVER_BOOT?.userId,
  remembered: window.LmrNativeBootstrap!.readBootstrap()?.user.id,
  session: window.LmrNativeSession!.readNativeSession(),
});
const madeFor = (id: number) => ({ user: id, page: id, remembered: id, session: `session-${id}` });

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  window.LMR_BOOTSTRAP = undefined;
  window.LMR_SERVER_BOOT = undefined;
  vault = new Map();
  network = async pass => pass();
  // `network` is looked up at each request, so a test may swap it between two calls, and a request
  // already held keeps the behaviour it began with.
  sent = fakeServer({ api: asked => network(() => answer(asked)) });
  window.LumoraBridge = {
    isNative: () => true,
    plugins: {
      Vault: {
        // A key that was never stored reads as null, not as a failure; a test that needs a failing
        // vault replaces this method.
        get: async ({ key }: { key: string }) => ({ value: vault.get(key) ?? null }),
        set: async ({ key, value }: { key: string; value: string }) => void vault.set(key, value),
        remove: async ({ key }: { key: string }) => void vault.delete(key),
      },
      Cookies: { set: async () => {}, remove: async () => {} },
    },
  };
  start();
});

test('two accounts in turn, each everywhere and without a trace of the other', async () => {
  const clearOnLogout = vi.fn();
  // A real sync engine with only the clearing replaced, so that the calls can be counted.
  window.LumoraSync = { ...createSyncEngine(), clearOnLogout };
  await auth().handleLoginResult(answerOf(1));
  expect(everywhere()).toEqual(madeFor(1));
  // The list of accounts was empty before this sign-in, so there was no earlier user whose data
  // had to go.
  expect(clearOnLogout).not.toHaveBeenCalled();
  // The record that the phone builds holds for as long as the server says no more.
  network = lost;
  await auth().handleLoginResult(answerOf(2));
  expect(everywhere()).toEqual(madeFor(2));
  // With the network down no refresh can correct the record, so a right taken over from user 1
  // would show here.
  expect(window.LMR_BOOTSTRAP!.user.can_view_site_stats).toBeUndefined();
  network = async pass => pass();
  expect(clearOnLogout).toHaveBeenCalledOnce();

  await accounts().switchDeviceAccount(1);
  expect(everywhere()).toEqual(madeFor(1));
  // The account in use comes first. The other keeps its session, which is what lets a later switch
  // do without a password.
  expect(accounts().readDeviceAccounts()).toMatchObject([{ id: 1 }, { id: 2, session: 'session-2' }]);
  // The sessions must not stand in plain text in the stored list or in the remembered record, even
  // though the list read through the accounts API shows them.
  expect(readText('lmr_device_accounts_v1') + readText('lumora_native_bootstrap_v1')).not.toContain(
    'session-',
  );
  window.LumoraSync = undefined;
});

test('after a restart the sessions of the other accounts are still there', async () => {
  // Signing in as 2 and then as 1 puts account 2 at index 1, where the check below looks for it.
  await auth().handleLoginResult(answerOf(2));
  await auth().handleLoginResult(answerOf(1));
  start();
  accounts().rememberDeviceAccount({ logged_in: true, id: 1, username: 'demo' }, 'session-1');
  // The session is filled in some time after the start, so the row is polled instead of being read
  // once.
  await vi.waitFor(() => expect(accounts().readDeviceAccounts()[1]!.session).toBe('session-2'));
});

test('a connection lost in the middle of a switch leaves everything as it was', async () => {
  await auth().handleLoginResult(answerOf(2));
  await auth().handleLoginResult(answerOf(1));
  network = lost;
  // The failure must reach the caller. It says nothing about whether the session still holds, so
  // account 2 keeps its own for another try.
  await expect(accounts().switchDeviceAccount(2)).rejects.toThrow('网络异常');
  expect(everywhere()).toEqual(madeFor(1));
  expect(accounts().readDeviceAccounts()[1]!.session).toBe('session-2');
});

test('an account whose session has ended must sign in again, and the old one stays', async () => {
  await auth().handleLoginResult(answerOf(2));
  await auth().handleLoginResult(answerOf(1));
  // The server doesn't know this session and answers with a guest. Unlike a lost connection, that
  // is a clear no.
  accounts().rememberDeviceAccount({ logged_in: true, id: 2 }, 'ended');
  await expect(accounts().switchDeviceAccount(2)).rejects.toThrow('need-login');
  expect(everywhere()).toEqual(madeFor(1));
  // The useless session is emptied but the row stays. It is looked up by id because remembering
  // the account may have moved it.
  expect(
    accounts()
      .readDeviceAccounts()
      .find(row => row.id === 2)!.session,
  ).toBe('');
  await expect(accounts().switchDeviceAccount(7)).rejects.toThrow('没有这台机上的账号');
});

test('adding an account and thinking better of it', async () => {
  await auth().handleLoginResult(answerOf(1));
  await accounts().beginAddDeviceAccount();
  expect(everywhere()).toMatchObject({ user: undefined, page: 0, session: '' });
  // The way back must work from what the phone holds, without asking the server.
  network = lost;
  await accounts().cancelAddDeviceAccount();
  expect(everywhere()).toEqual(madeFor(1));
});

test('an app that was ended during 添加账号 comes back with the account that was left, unless another has come', async () => {
  // Forgets the record in memory but keeps storage and vault, as an app that is ended and opened
  // again would.
  const restart = () => {
    window.LMR_BOOTSTRAP = undefined;
    start();
    return window.LmrNativeBootstrap!.bootstrap();
  };
  await auth().handleLoginResult(answerOf(1));
  await accounts().beginAddDeviceAccount();
  network = lost;
  await restart();
  expect(everywhere()).toEqual(madeFor(1));
  network = async pass => pass();
  await accounts().beginAddDeviceAccount();
  // A sign-in in between uses up the way back. After the sign-out, the restart must therefore find
  // a guest and not user 1.
  await auth().enterSession('session-2');
  await auth().logout();
  await restart();
  expect(everywhere()).toMatchObject({ user: undefined, session: '' });
});

test('the way back from 添加账号 outlasts a late confirmation, and a start at which the phone keeps its sessions to itself', async () => {
  await auth().handleLoginResult(answerOf(1));
  const { Vault, Cookies } = window.LumoraBridge!.plugins as Record<string, Record<string, unknown>>;
  // Asks the server about the user in the middle of leaving the account, while the cookie is being
  // removed. An answer at that moment must not spoil the way back.
  Cookies!['remove'] = () => window.LmrNativeBootstrap!.bootstrap(true);
  await accounts().beginAddDeviceAccount();
  const { get } = Vault!;
  // Two starts in a row: at the first the vault can't be read and nobody is signed in, at the
  // second it can and user 1 returns. The failed read must not use up the way back.
  for (const [reading, user] of [
    [lost, undefined],
    [get, 1],
  ]) {
    Vault!['get'] = reading;
    window.LMR_BOOTSTRAP = undefined;
    start();
    await window.LmrNativeBootstrap!.bootstrap();
    expect(everywhere().user).toBe(user);
  }
  // The question that the last start has asked is answered by then.
  await window.LmrNativeBootstrap!.bootstrap(true);
});

test('what a guest has begun and given up leaves no session, also when the app was ended', async () => {
  // Nobody was signed in before, so there is no account to return to. Giving up is played once by
  // the cancel call and once by a plain restart.
  for (const giveUp of [accounts().cancelAddDeviceAccount, start]) {
    await accounts().beginAddDeviceAccount();
    // Written straight into storage, as a session left by a sign-in that was begun and not
    // finished.
    localStorage[window.LmrNativeSession!.SESSION_KEY] = 'pending';
    await giveUp();
    await window.LmrNativeBootstrap!.bootstrap();
    expect(everywhere()).toMatchObject({ user: undefined, session: '' });
  }
});

test('a sign-in that nobody wants any longer changes nothing, and its session ends', async () => {
  await auth().handleLoginResult(answerOf(1));
  expect(await auth().handleLoginResult(answerOf(2), () => false)).toBe(false);
  expect(everywhere()).toEqual(madeFor(1));
  // The session that the server has already opened is ended by a logout request in its own name.
  // Sent with `session-1`, it would sign out the user who stays.
  expect([last().url, last().headers.get('X-Lumora-Session')]).toEqual([
    expect.stringContaining('api/logout.php'),
    'session-2',
  ]);
});

test('whoever has signed in since 添加账号 leaves no way back into the first account', async () => {
  await auth().handleLoginResult(answerOf(1));
  await accounts().beginAddDeviceAccount();
  await auth().enterSession('session-2');
  await auth().logout();
  // The same rule as after a restart, reached by the cancel call: with another sign-in since,
  // cancelling leaves a guest.
  await accounts().cancelAddDeviceAccount();
  expect(everywhere()).toMatchObject({ user: undefined, session: '' });
});

test('in a browser a server that fails signs nobody out, and 添加账号 still leads back', async () => {
  await auth().handleLoginResult(answerOf(1));
  // Without the bridge the code takes its browser path.
  window.LumoraBridge = undefined;
  network = lost;
  // The record is marked as unknown instead of naming a guest, so what depends on a signed-in
  // user, such as caching audio, goes on.
  expect(await window.LmrNativeBootstrap!.bootstrap(true)).toMatchObject({ unknown: true });
  expect(auth().canCacheAudio()).toBe(true);
  await accounts().beginAddDeviceAccount();
  await accounts().cancelAddDeviceAccount();
  expect(everywhere()).toEqual(madeFor(1));
});

test('a browser that was reloaded during 添加账号 comes back with the account that was left', async () => {
  await auth().handleLoginResult(answerOf(1));
  window.LumoraBridge = undefined;
  await accounts().beginAddDeviceAccount();
  window.LMR_BOOTSTRAP = undefined;
  // A reload keeps both storages of the tab and loses only what was in memory.
  start();
  expect((await window.LmrNativeBootstrap!.bootstrap())?.user.id).toBe(1);
  expect(everywhere()).toEqual(madeFor(1));
});

test('the other tabs of a browser take nobody back while one adds an account, nor does a session that has ended', async () => {
  const load = () => {
    window.LMR_BOOTSTRAP = undefined;
    start();
    return window.LmrNativeBootstrap!.bootstrap();
  };
  window.LumoraBridge = undefined;
  await auth().handleLoginResult(answerOf(1));
  // Tabs share localStorage, but each has its own sessionStorage. Swapping copies of the latter
  // lets one page play both tabs.
  const otherTab = { ...sessionStorage };
  await accounts().beginAddDeviceAccount();
  const thisTab = { ...sessionStorage };
  sessionStorage.clear();
  Object.assign(sessionStorage, otherTab);
  await load();
  // The tab that didn't start the adding finds no session and must not restore user 1 on its own.
  expect(everywhere()).toMatchObject({ user: undefined, session: '' });

  Object.assign(sessionStorage, thisTab);
  // Back in the tab that was adding an account, the server now answers that nobody is signed in.
  // The way back exists but its session no longer counts, so the page stays with a guest.
  network = async () => Response.json({ success: true, user: { logged_in: false } });
  await load();
  expect(everywhere().user).toBeUndefined();
});

test('a server that has yet to hear of the sign-out does not bring the user back', async () => {
  await auth().handleLoginResult(answerOf(1));
  let settle = () => {};
  // Holds the logout request until `settle()` is called; only then is its answer made.
  network = pass => new Promise(resolve => (settle = () => resolve(pass())));
  const leaving = auth().logout();
  // Until then the server still takes session-1 for signed in and even hands the session out
  // again. The refresh must not accept it.
  network = async () =>
    Response.json({ success: true, user: USERS['session-1'], native_session: 'session-1' });
  await window.LmrNativeBootstrap!.bootstrap(true);
  expect(everywhere()).toMatchObject({ user: undefined, session: '' });
  settle();
  await leaving;
});

test('an older question about the user never undoes a sign-in, answered or failed', async () => {
  // The old question ends in two ways: with an answer that names a guest, or, for null, with a
  // lost connection.
  for (const late of [() => Response.json({ success: true, user: { logged_in: false } }), null]) {
    let settle = () => {};
    network = () =>
      new Promise((resolve, reject) => {
        settle = () => (late ? resolve(late()) : reject(new TypeError('Failed to fetch')));
      });
    const old = window.LmrNativeBootstrap!.bootstrap(true);
    network = async pass => pass();
    await auth().handleLoginResult(answerOf(1));
    settle();
    // The old question itself settles with the user who has signed in meanwhile, so its caller
    // doesn't go on with a stale guest either.
    expect((await old)!.user.id).toBe(1);
    expect(everywhere()).toEqual(madeFor(1));
  }
});

test('what the user has changed since an older question was asked stays, whatever that answers', async () => {
  await auth().handleLoginResult(answerOf(1));
  const user = { logged_in: true, id: 1, nickname: '旧名', avatar_url: '/avatar/old.jpg' };
  const changed = { nickname: '新名', avatar_url: '/avatar/new.jpg' };
  let settle = () => {};
  // The first question is held and will answer with the old name and picture. Requests sent after
  // it get the newer state.
  network = () => new Promise(resolve => (settle = () => resolve(Response.json({ success: true, user }))));
  const old = window.LmrNativeBootstrap!.bootstrap(true);
  network = async () => Response.json({ success: true, user: { ...user, ...changed, level: '编辑' } });
  // Two separate changes, so that the second is seen not to push out the first.
  window.LmrNativeBootstrap!.changeUser({ nickname: changed.nickname });
  window.LmrNativeBootstrap!.changeUser({ avatar_url: changed.avatar_url });
  settle();
  await old;
  // The level 编辑 stands only in the later answer. Finding it shows that the server's newer state
  // was taken in and not merely the old answer patched.
  expect(auth().currentUser()).toMatchObject({ ...changed, level: '编辑' });
});

test('signing out is complete at once, and its end spares whoever has signed in since', async () => {
  await auth().handleLoginResult(answerOf(1));
  let settle = () => {};
  network = pass => new Promise(resolve => (settle = () => resolve(pass())));
  const leaving = auth().logout();
  // The request must carry the session that is ending, although the checks below find the page
  // already without it.
  expect(last().headers.get('X-Lumora-Session')).toBe('session-1');
  expect(everywhere()).toMatchObject({ user: undefined, page: 0, session: '' });
  // The account stays in the list for a later sign-in, but without a session.
  expect(accounts().readDeviceAccounts()).toMatchObject([{ id: 1, session: '' }]);
  network = async pass => pass();
  await auth().handleLoginResult(answerOf(2));
  settle();
  // The logout finishes while user 2 is signed in. Clearing session or cookie blindly at this
  // point would sign out the wrong person.
  await leaving;
  expect(everywhere()).toEqual(madeFor(2));
});

test('a failed refresh leaves the user signed in, an unsuccessful answer changes nothing', async () => {
  expect(await auth().handleLoginResult({ success: false })).toBe(false);
  expect(window.LMR_BOOTSTRAP).toBeUndefined();
  // The sign-in answer came through; only the refresh after it fails, so the sign-in still counts.
  network = lost;
  expect(await auth().handleLoginResult(answerOf(1))).toBe(true);
  expect(everywhere()).toEqual(madeFor(1));
});

test('only own servers are told about the phone and its session', async () => {
  await auth().handleLoginResult(answerOf(1));
  await window.LmrNativeBootstrap!.fetchJson('https://elsewhere.example/api/x.php');
  // The whole header list must be empty for a foreign host: neither the session nor the marks of
  // the app may go there.
  expect([...last().headers.keys()]).toEqual([]);
});

// The build goes out whenever it isn't 0. The name is sent, without its V, only in the row where
// its last part equals the build: 2.4.52 goes with 52 but not with 60.
test.each([
  ['V2.4.52', 52, { 'X-Lumora-Apk-Code': '52', 'X-Lumora-Apk': '2.4.52' }],
  ['2.4.52', 60, { 'X-Lumora-Apk-Code': '60' }],
  ['2.4.52', 0, {}],
])('headers of the shell %s, build %i', (localName, localCode, expected) => {
  window.LmrNativeApk = { apkGate: { localName, localCode } } as never;
  expect(window.LmrNativeSession!.nativeRequestHeaders()).toEqual({
    'X-Lumora-App': '1',
    'X-Requested-With': 'XMLHttpRequest',
    ...expected,
  });
  // `beforeEach` doesn't reset this global, so it is cleared here for the tests that follow.
  window.LmrNativeApk = undefined;
});

test('a server that still names a guest right after its yes takes no sign-in back', async () => {
  // Each request gets this answer, so the refresh after the sign-in contradicts the sign-in
  // itself.
  network = async () => Response.json({ success: true, user: { logged_in: false } });
  await auth().handleLoginResult(answerOf(1));
  expect(everywhere()).toEqual(madeFor(1));
});

test('every road into an account and out of it is told once, with whom it leads from and to', async () => {
  const told: string[] = [];
  const listening = new AbortController();
  // Ends the listening when the test finishes, even by failing, so that later tests don't write
  // into `told`.
  onTestFinished(() => listening.abort());
  onAccountChange(
    ({ from, to }) => {
      const { currentUser } = auth();
      // Whoever hears of it asks the server in the new user's name.
      const session = window.LmrNativeSession!.readNativeSession();
      // One line for each change, such as `1-2 2 session-2`: from 1 to 2, with user 2 and their
      // session already in place at the moment of telling.
      told.push(`${from}-${to} ${currentUser().id ?? 0} ${session}`);
    },
    { signal: listening.signal },
  );
  // Runs one road and compares all that was told during it. With no changes given, the road must
  // be silent. The road's source text serves as the message, to show which one failed.
  const tells = async (road: () => Promise<unknown>, ...changes: string[]) => {
    told.length = 0;
    // Taken before the road begins; after a change of account it must answer false.
    const sameAccount = watchAccount();
    await road();
    expect(told, String(road)).toEqual(changes);
    // What was asked before belongs to the account before.
    if (changes.length) expect(sameAccount(), String(road)).toBe(false);
  };
  const refresh = () => window.LmrNativeBootstrap!.bootstrap(true);

  await tells(() => auth().handleLoginResult(answerOf(1)), '0-1 1 session-1');
  await tells(refresh);
  // The same user signing in again is no change of account.
  await tells(() => auth().handleLoginResult(answerOf(1)));
  await tells(() => auth().handleLoginResult(answerOf(2)), '1-2 2 session-2');
  await tells(() => accounts().switchDeviceAccount(1), '2-1 1 session-1');
  await tells(() => accounts().beginAddDeviceAccount(), '1-0 0 ');
  await tells(() => accounts().cancelAddDeviceAccount(), '0-1 1 session-1');
  network = lost;
  await tells(refresh);
  network = async () => Response.json({ success: true, user: { logged_in: false } });
  // The server no longer knows the user, and the listener still finds `session-1` in storage at
  // that moment, unlike after a logout or when an account is being added.
  await tells(refresh, '1-0 0 session-1');
  network = async pass => pass();
  await tells(() => auth().enterSession('session-2'), '0-2 2 session-2');
  await tells(() => auth().logout(), '2-0 0 ');
});

test('a page that finds the data of another user on the phone tells of the change as it starts', async () => {
  await auth().handleLoginResult(answerOf(1));
  window.LumoraBridge = undefined;
  window.LMR_BOOTSTRAP = undefined;
  // The server made this page for a guest, while storage still remembers user 1.
  window.LMR_SERVER_BOOT = { isLoggedIn: false, userId: 0 };
  const heard = vi.fn();
  onAccountChange(heard, { once: true });
  // The page's own data wins at once, even before `bootstrap()` has run and told of the change.
  expect(auth().currentUser().logged_in).toBe(false);
  await window.LmrNativeBootstrap!.bootstrap();
  expect(heard).toHaveBeenCalledExactlyOnceWith({ from: 1, to: 0 });
});

test('a tab with an unsaved recording follows another one when the network is back, and not each time it comes and goes', async () => {
  followOtherTabs();
  // Plays a view that holds a recording not yet saved.
  window.LmrFullPlayerView = { active: { holdsTake: () => true } } as never;
  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  onTestFinished(() => {
    isOnline.mockRestore();
    window.LmrFullPlayerView = undefined;
  });
  // Browsers send this event to the other tabs when one tab writes the session. It is dispatched
  // by hand, since a page doesn't hear of its own writes.
  window.dispatchEvent(new StorageEvent('storage', { key: SESSION_KEY, storageArea: localStorage }));
  expect(sent).toHaveLength(0);
  // The first return of the network makes up for the question put off; the second finds nothing
  // waiting, so one request is all there is.
  for (const _ of [1, 2]) window.dispatchEvent(new Event('online'));
  expect(sent).toHaveLength(1);
});
