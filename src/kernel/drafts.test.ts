import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { becomeUser, setUser } from '../../test/become-user';
import { keepDraft, readDraft } from './drafts';

afterEach(() => vi.restoreAllMocks());

/** A field with nothing around it, at this place. */
function openField(place: string) {
  const field = document.createElement('textarea');
  document.body.append(field);
  onTestFinished(() => field.remove());
  const draft = keepDraft(field);
  draft.turnTo(place);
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

test('an answer that comes when somebody else writes there touches only the text that was sent', async () => {
  setUser(1);
  const { field, draft, type } = openField('answer');
  let arrive = () => {};
  type('第一句');
  const sending = draft.send(() => new Promise<void>(resolve => (arrive = resolve)));
  becomeUser(2);
  type('第一句也是我的');
  arrive();
  expect(await sending).toBe(false);
  expect(field.value).toBe('第一句也是我的');
  becomeUser(1);
  expect(field.value).toBe('');
});
