/*
 * Checks how the phone's copy of the tags and the account's list are brought together, with
 * `answer` as what the fake server says next. Each test starts from a hydrated copy holding a1 and
 * an emptied log, so `posts` shows just what the test itself sent up.
 */
import { beforeEach, expect, test } from 'vitest';
import type { SentRequest } from '../../test/fake-server';
import { setUpLibrary } from '../sync/library-fixture';
import { chooseTags, chosenTags, hydrateTags } from './tag-list';

let answer: object | number;
let sent: SentRequest[];
const posts = () => sent.filter(({ method }) => method === 'POST').map(({ body }) => body);

beforeEach(async () => {
  answer = { success: true, tags: ['a1'] };
  sent = setUpLibrary({ 'pick.php': () => answer });
  await hydrateTags();
  sent.length = 0;
});

test('tags that were cleared on another phone go here too, and are not sent up again', async () => {
  expect(chosenTags()).toEqual(['a1']);
  answer = { success: true, tags: [] };
  await hydrateTags();
  expect([chosenTags(), posts()]).toEqual([[], []]);
});

// The second answer reports success but brings no array of tags, which mustn't pass for an empty
// list.
test.each([[{ success: false }], [{ success: true }], [500]])(
  'the answer %j clears no tags',
  async refusal => {
    answer = refusal;
    await hydrateTags();
    expect(chosenTags()).toEqual(['a1']);
  },
);

test('a choice that the server has not heard of goes up, whatever the server holds', async () => {
  answer = 500;
  chooseTags(['b2']);
  await expect.poll(() => posts().length).toBe(1);
  answer = { success: true, tags: [] };
  // The choice is still marked as unsent, so this call posts b2 again instead of fetching the
  // empty list.
  await hydrateTags();
  await expect.poll(() => posts().length).toBe(2);
  expect(chosenTags()).toEqual(['b2']);
});
