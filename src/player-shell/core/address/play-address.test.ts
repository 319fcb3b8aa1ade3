/*
 * Pins down how addresses are rewritten for the phone's engine and how streams and unsigned
 * recordings are recognised. In the table an empty result means that the engine gets no address,
 * as for blobs, plain http and a path whose percent signs can't be decoded.
 */
import { expect, test } from 'vitest';
import { isUnsignedYpUrl, toNativeEngineUrl, withStreamFlag } from './play-address';

test.for([
  ['https://media.example/a.mp3?x=1', 'https://media.example/a.mp3?x=1'],
  ['file:///data/a.mp3', 'file:///data/a.mp3'],
  ['https://localhost/_lumora_file_/data/%E9%9D%99.mp3', 'file:///data/静.mp3'],
  ['https://localhost/_lumora_file_/data/%E9.mp3', ''],
  ['https://localhost/_lumora_content_/content%3A%2F%2Fmedia%2F7', 'content://media/7'],
  ['https://localhost/api/audio_proxy.php', ''],
  ['http://media.example/a.mp3', ''],
  ['blob:https://media.example/1', ''],
] as const)("the phone's engine gets %s as %s", ([url, native]) => {
  expect(toNativeEngineUrl(url)).toBe(native);
});

test('addresses of streams and of private recordings are told apart', () => {
  // "stream=10" merely begins like the flag, so the flag is still added.
  expect(withStreamFlag('/a?stream=10')).toBe('/a?stream=10&stream=1');
  expect(withStreamFlag('/a?b=1&stream=1')).toBe('/a?b=1&stream=1');
  expect(isUnsignedYpUrl('https://x/YP/a.mp3')).toBe(true);
  expect(isUnsignedYpUrl('https://x/yp/a.mp3?OSSAccessKeyId=1')).toBe(false);
});
