/*
 * Checks that unsent text survives missing storage, changes of account, redrawn fields and other
 * tabs, and that it goes once it has been sent. Drafts live both in a map in memory and in
 * localStorage, one entry per account, so the tests switch users and look through fields as well
 * as through `readDraft`. Sending is held open by a promise that the test resolves itself, which
 * leaves time to change things under way.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { becomeUser, setUser } from '../../test/become-user';
import { type Draft, keepDraft, readDraft, writeDraft } from './drafts';

afterEach(() => vi.restoreAllMocks());

/** A field with nothing around it, at this place. */
function openField(place: string) {
  const field = document.createElement('textarea');
  document.body.append(field);
  onTestFinished(() => field.remove());
  const draft = keepDraft(field);
  draft.turnTo(place);
  // Setting `value` fires nothing, so the event is sent by hand; the draft is written on `input`.
  const type = (text: string) => {
    field.value = text;
    field.dispatchEvent(new Event('input'));
  };
  return { field, draft, type };
}

test('a phone without room keeps the text as long as the page lasts', () => {
  setUser(1);
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  const { field, draft, type } = openField('a');
  type('说到一半');
  draft.turnTo('b');
  expect(field.value).toBe('');
  draft.turnTo('a');
  expect(field.value).toBe('说到一半');
});

test('a damaged store costs its texts, and no field', () => {
  setUser(3);
  localStorage.setItem('lmr_drafts_v1:3', '{"a":null,"b":{"text":5},"c":[1],"d":"x"}');
  // Only "b" holds a plain object, and its number is read as text; the other three count as empty.
  expect(['a', 'b', 'c', 'd'].map(place => readDraft(place).text)).toEqual(['', '5', '', '']);
});

test('what a guest has written is theirs when they have signed in, and nobody else finds it', () => {
  setUser(0);
  const { field, type } = openField('work');
  type('好诗');
  becomeUser(1);
  expect(field.value).toBe('好诗');
  becomeUser(0);
  expect(field.value).toBe('');
  becomeUser(2);
  expect(field.value).toBe('');
});

test('what a guest has written is added to the member’s own words, and goes to nobody who signs in later', () => {
  const to = { name: '甲' };
  setUser(1);
  writeDraft('work', { text: '我先说', to, title: '题' } as Draft);
  setUser(0);
  writeDraft('work', { text: '客人说', to: undefined, title: '' } as Draft);
  writeDraft('another', { text: '还有' });
  setUser(1);
  // Opening one field moves all the guest's drafts to the member, "another" too. That is why user
  // 2 finds nothing there later. The member's title and `to` stay, since their own draft wasn't
  // empty.
  const { field } = openField('work');
  expect([field.value, readDraft('work')]).toEqual([
    '我先说\n客人说',
    { text: field.value, to, title: '题' },
  ]);
  becomeUser(2);
  expect(openField('another').field.value).toBe('');
  becomeUser(1);
  expect(openField('another').field.value).toBe('还有');
});

test('of many texts that were never sent the oldest give way', () => {
  setUser(4);
  for (let work = 0; work < 300; work++) writeDraft(`work ${work}`, { text: '说到一半' });
  const kept = Object.keys(JSON.parse(localStorage['lmr_drafts_v1:4']));
  // The newest 200 remain, works 100 to 299, as each write puts its place last and cuts from the
  // front.
  expect([kept.length, kept.at(-1)]).toEqual([200, 'work 299']);
});

test('an answer that comes when somebody else writes there touches only the text that was sent', async () => {
  setUser(1);
  const { field, draft, type } = openField('answer');
  let arrive = () => {};
  type('第一句');
  // `send` calls the post before it first waits, so `arrive` already holds the resolver when the
  // next line runs.
  const sending = draft.send(() => new Promise<void>(resolve => (arrive = resolve)));
  becomeUser(2);
  type('第一句也是我的');
  arrive();
  // False although the server has the text: the account has changed, and the outcome is no longer
  // this user's to hear.
  expect(await sending).toBe(false);
  expect(field.value).toBe('第一句也是我的');
  becomeUser(1);
  expect(field.value).toBe('');
});

test('a field that is drawn anew while its text is on the way can neither send it again nor keep it', async () => {
  setUser(1);
  const first = openField('card');
  let arrive = () => {};
  first.type('只说一次');
  const sending = first.draft.send(() => new Promise<void>(resolve => (arrive = resolve)));
  first.field.remove();
  const next = openField('card');
  // What is under way is kept by account and place and not by field, so the new field knows of it.
  expect([next.field.value, next.draft.isUnderWay()]).toEqual(['只说一次', true]);
  next.type('只说一次，再说一句');
  arrive();
  await sending;
  // The new text still begins with the four characters that were sent, so just those are cut off.
  expect([next.field.value, next.draft.isUnderWay()]).toEqual(['，再说一句', false]);
});

test('what another tab has sent leaves this one, and nothing else does', async () => {
  setUser(1);
  const [sent, other] = [openField('sent'), openField('other')];
  sent.type('只说一次');
  other.type('说到一半');
  const tab = document.createElement('iframe');
  document.body.append(tab);
  onTestFinished(() => tab.remove());
  // A storage event reaches other documents only, hence the frame. Its new value lacks "sent" and
  // holds "other" unchanged, so just the first field is emptied.
  tab.contentWindow!.localStorage.setItem('lmr_drafts_v1:1', '{"other":{"text":"说到一半"}}');
  await vi.waitFor(() => expect(sent.field.value).toBe(''));
  expect([readDraft('sent').text, other.field.value]).toEqual(['', '说到一半']);
});
