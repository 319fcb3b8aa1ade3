import { expect, test } from 'vitest';
import { createNativeConfig } from './native-config';

test('an answer of the updater moves every address at once', () => {
  const config = createNativeConfig();
  config.nativePartRegister('native.appConfig', { apiBase: 'https://a.example/lumora///' });
  expect(config.apiBase()).toBe('https://a.example/lumora');
  expect(config.cookieOriginUrl()).toBe('https://a.example');
  expect(config.syncApiBase()).toBe('https://a.example/lumora/sync/api');
  config.nativePartRegister('native.bootstrapData', { sync_api_base: 'https://s.example/' });
  expect(config.syncApiBase()).toBe('https://s.example');
  config.nativePartRegister('native.bootstrapData', { sync_api_base: 7 });
  expect(config.syncApiBase()).toBe('https://a.example/lumora/sync/api');
  expect(config.nativePart('toString')).toBeNull();
});

test.each([
  ['/api/x.php?a=1', 'https://a.example/api/x.php?a=1'],
  ['./api/x.php', 'https://a.example/api/x.php'],
  ['../x', 'https://a.example/../x'],
  ['HTTPS://b.example/x', 'HTTPS://b.example/x'],
  ['', 'https://a.example/'],
])('the full address of "%s"', (path, address) => {
  const config = createNativeConfig();
  config.nativePartRegister('native.appConfig', { apiBase: 'https://a.example' });
  expect(config.absApi(path)).toBe(address);
});

test('answers of the server become values or errors that can be shown', async () => {
  const { parseJsonResponse: parse } = createNativeConfig();
  const answer = (body: string, status = 200) => parse(new Response(body, { status }));
  expect(await answer('')).toBeNull();
  expect(await answer('[1]')).toEqual([1]);
  expect(await answer('{"success":true}', 500)).toEqual({ success: true });
  await expect(answer('{"message":"密码错误"}', 403)).rejects.toMatchObject({
    message: '密码错误',
    httpStatus: 403,
  });
  await expect(answer('', 500)).rejects.toThrow('HTTP 500');
  await expect(answer(`<p>\n\n${'x'.repeat(195)}`, 502)).rejects.toMatchObject({
    message: '服务器响应异常',
    httpStatus: 502,
    nBody: 200,
    head: `<p> ${'x'.repeat(76)}`,
  });
});
