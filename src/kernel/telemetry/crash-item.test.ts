/*
 * Checks how a loose crash report becomes a full row: hidden secrets, marks of the run, a
 * shortened extra, device model and shell version. One facts object serves the whole file, so
 * `seq` goes on counting between tests and has to be compared with an earlier row.
 */
import { expect, test } from 'vitest';
import { createPartRegistry } from '../part-registry';
import { createCrashFacts, deviceModelCode } from './crash-facts';
import { enrich } from './crash-item';

const facts = createCrashFacts(createPartRegistry());
const extraOf = (extra: unknown) => JSON.parse(enrich({ message: 'x', extra }, facts).extra);

// `deep` sits two levels down, beyond the reach of mask, and lists are not entered. An empty
// cookie stays empty, which shows that there was nothing to hide.
test('secrets are hidden at the top and one level down', () => {
  const deep = { inner: { phone: '138' } };
  const { open, seq, ...extra } = extraOf({
    Token: 'a',
    cookie: '',
    user: { phone: '138', deep },
    list: [{ tel: 1 }],
  });
  expect(extra).toEqual({ Token: '***', cookie: '', user: { phone: '***', deep }, list: [{ tel: 1 }] });
  expect([typeof open, typeof seq]).toEqual(['string', 'number']);
});

test('rows of one run share a mark and are numbered', () => {
  const [first, second] = [extraOf('hello'), extraOf([1])];
  expect(second).toEqual({ open: first.open, seq: first.seq + 1 });
  expect(extraOf({ open: 'o1', seq: 0 })).toEqual({ open: 'o1', seq: 0 });
});

// A quote mark takes two characters in JSON, so body counts 40,002 against 12,001 for rows and is
// halved first.
test('an extra that is too long stays readable', () => {
  const extra = extraOf({ reason: 'http', body: '"'.repeat(20_000), rows: Array(3000).fill('行') });
  expect(extra.reason).toBe('http');
  expect(JSON.stringify(extra).length).toBeLessThanOrEqual(8000);
  expect(extra.body).toMatch(/^"{100}/);
});

// The outbox completes stored rows again when it flushes and knows sent ones by their JSON text,
// so a second pass must change nothing.
test('a row completed twice stays the same', () => {
  const row = enrich(
    { message: 'x', extra: { token: 'a', body: 'b'.repeat(9000) }, device: 'Pixel 7' },
    facts,
  );
  expect(enrich(row, facts)).toEqual(row);
});

test.each([
  ['PEAM00', '', 'PEAM00'],
  ['OPPO PEAM00', '', 'PEAM00'],
  ['', 'Mozilla/5.0 (Linux; Android 13; PEAM00 Build/TP1A) AppleWebKit', 'PEAM00'],
  ['Mozilla/5.0 (Linux; Android 13; M2102 Build/X)', '', 'M2102'],
  ['', 'Mozilla/5.0 (X11; Linux x86_64)', ''],
])('the model code of "%s" on "%s"', (device, agent, code) => {
  expect(deviceModelCode(device, agent)).toBe(code);
});

test.each([
  ['v1.0', 57, '1.0.57'],
  ['1.0.0', 57, ''],
  ['57', 57, ''],
  ['V2.3.1', 0, '2.3.1'],
])('the shell version of %s (%i)', (localName, localCode, version) => {
  window.LmrNativeApk = { apkGate: { localName, localCode } } as never;
  expect(facts.appVersion()).toBe(version);
  delete window.LmrNativeApk;
});
