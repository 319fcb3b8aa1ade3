/*
 * Runs nativeShare against a made-up bridge with one plugin call, and judges by the returned
 * boolean, the toasts heard on the document and what the plugin was given. Each test starts with
 * no toasts and a fresh config, because failures are told through window.LmrNativeConfig.
 */
import { beforeEach, expect, test } from 'vitest';
import { createNativeConfig } from './native-config';
import { nativeShare } from './share-export';

let toasts: string[] = [];
document.addEventListener('lmr-toast', event => toasts.push((event as CustomEvent<string>).detail));

function phone(call: string, run: (given: object) => Promise<unknown>): void {
  window.LumoraBridge = { isNative: () => true, plugins: { LumoraPlayerUi: { [call]: run } } };
}

beforeEach(() => {
  toasts = [];
  window.LmrNativeConfig = createNativeConfig();
});

// The same error reads differently by call: "no-wechat" means a missing WeChat when sharing, but
// just a general failure when saving a PDF. Case doesn't matter.
test.each([
  ['shareToWeChat', 'code=NO-WECHAT', '未安装微信'],
  ['shareToWeChat', 'UNIMPLEMENTED', '请更新 App'],
  ['shareToWeChat', 'broken', '分享失败'],
  ['savePdf', 'no-wechat', '保存失败'],
  ['exportAudio', 'broken', '导出失败'],
] as const)('%s that fails with "%s" says why', async (call, error, message) => {
  phone(call, () => Promise.reject(new Error(error)));
  const attempts = {
    shareToWeChat: () => nativeShare.shareToWeChat('https://a.example'),
    savePdf: () => nativeShare.savePdf('a.pdf', ''),
    exportAudio: () => nativeShare.exportAudio({ url: 'a.mp3' }),
  };
  expect(await attempts[call]()).toBe(false);
  expect(toasts).toEqual([message]);
});

test('the session goes to our own servers only', async () => {
  const sent: object[] = [];
  phone('exportAudio', async given => sent.push(given));
  const headers = { 'X-Lumora-Session': 's', 'X-Lumora-App': '1' };
  await nativeShare.exportAudio({ url: `${location.origin}/lumora/a.mp3`, headers });
  await nativeShare.exportAudio({ url: 'https://storage.example/a.mp3', mode: 'wechat', headers });
  expect(sent).toMatchObject([
    { headers, name: 'Lumora.mp3', mode: 'save' },
    { headers: { 'X-Lumora-App': '1' }, mode: 'wechat' },
  ]);
  // toMatchObject lets extra fields pass, so the missing session header needs a check of its own.
  expect(sent[1]).not.toHaveProperty('headers.X-Lumora-Session');
});

test('links to works', () => {
  // 0 counts as an id because emptiness is judged on its text, '0'.
  expect(nativeShare.shareWorkUrl(0)).toMatch(/\/lumora\/\?id=0$/);
  expect(nativeShare.shareLandingUrl('山 1')).toMatch(/\/lumora\/share\/\?id=%E5%B1%B1%201$/);
  expect(nativeShare.shareWorkUrl('')).toBe('');
});
