/*
 * Pins down how the names a server gives for avatars and moment pictures become full addresses.
 */
import { expect, test } from 'vitest';
import { avatarUrl, mediaUrl, AVATAR_ORIGIN as O } from './media-address';

const none = `${O}/avatar/default_ava.png`;

// Names without a file, such as ".jpg" or "/", give the default avatar. An avatar from an old host
// keeps its path but loses "?v=2", while a relative name keeps its query.
test.each([
  ['', none],
  ['null', none],
  [undefined, none],
  ['.jpg', none],
  ['avatar/.PNG', none],
  ['/', none],
  ['a.jpg', `${O}/avatar/a.jpg`],
  ['avatar/a.jpg?v=2', `${O}/avatar/a.jpg?v=2`],
  ['/up/a.jpg', `${O}/up/a.jpg`],
  ['https://old.example/avatar/a.jpg?v=2', `${O}/avatar/a.jpg`],
  ['https://old.example/up/a.jpg', 'https://old.example/up/a.jpg'],
  ['//old.example/a.jpg', 'https://old.example/a.jpg'],
])('the avatar "%s" lies at %s', (raw, url) => {
  expect(avatarUrl(raw)).toBe(url);
});

test('pictures of moments keep relative addresses', () => {
  expect([mediaUrl(''), mediaUrl('a.jpg'), mediaUrl('/a.jpg')]).toEqual(['', 'a.jpg', `${O}/a.jpg`]);
});
