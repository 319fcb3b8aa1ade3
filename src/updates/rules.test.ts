/*
 * Feeds plain values to the rules of an update: which paths may be written, which files are
 * fetched, which bundle is offered, how failures are remembered, and which package links and names
 * pass. Tests with a table run once per row. The test of failed revisions replaces the clock, and
 * its steps build on one another, since badRevisions answers from what noteBadRevisions has
 * stored.
 */
import { expect, test, vi } from 'vitest';
import { isSafePath, listFilesToDownload, toIndex } from './bundle-files';
import { isOnOffer } from './manifest';
import { bundleError, isWeakNetwork } from './outcome';
import { badRevisions, noteBadRevisions } from './records';
import { formatShellOtaLine } from './revision';
import { isExternalApkHref, packageFileName } from './shell/package-links';

test.each(['', '/a.js', 'a//b', 'a/./b', '../a', 'a\\..\\b', 'c:a', 'a\nb', 'ota-manifest.json'])(
  'the path %j may not be written',
  path => expect(isSafePath(path)).toBe(false),
);

test('only changed files that the web view can carry are downloaded', () => {
  const local = toIndex({
    files: [
      { path: 'same.js', hash: 'aa' },
      { path: 'js/new.js', hash: 'aa' },
    ],
  });
  // The hash matches despite its prefix and capitals, so same.js is left out. A backslash becomes
  // a slash. A size may be text: 2097152 passes and one byte more doesn't, yet the image passes
  // with 5000000.
  const files = [
    { path: 'same.js', hash: 'sha256:AA', v: '9' },
    { path: 'js\\new.js', hash: 'bb', size: '2097152' },
    { path: 'large.js', hash: 'bb', size: 2_097_153 },
    { path: 'zanfer-assets/images/bg.jpg', hash: 'bb', size: 5e6 },
    { path: 'fonts/a.woff2', hash: 'bb', size: 10 },
    { path: 'README.md', hash: 'bb' },
    'bare.js',
    null,
    { path: null, hash: 'bb' },
  ];
  const paths = listFilesToDownload(local, toIndex({ files })).map(row => row.path);
  expect(paths).toEqual(['js/new.js', 'zanfer-assets/images/bg.jpg']);
  expect(toIndex({ files }).files.every(row => isSafePath(row.path))).toBe(true);
});

test('a bundle that needs a newer shell is not on offer, unless the shell is unknown', () => {
  const manifest = { success: true, revision: '5', files: [], min_shell_code: 400 };
  // 399 is below the 400 asked for, 400 just meets it, and 0 is the unknown shell.
  expect([399, 400, 0].map(code => isOnOffer(manifest, code))).toEqual([false, true, true]);
});

test('a revision that did not start is left alone for a week, and for good the second time', () => {
  const now = vi.spyOn(Date, 'now');
  const after = (days: number) => {
    now.mockReturnValue(days * 24 * 60 * 60_000);
    return badRevisions();
  };
  after(1);
  // The same revision given twice in one call counts as one failure; otherwise 5 would still be
  // listed on day 9.
  noteBadRevisions(5, 5);
  expect([after(2), after(9)]).toEqual([[5], []]);
  // The clock still stands at day 9. This is the second failure of 5 but the first of 6, so on day
  // 1000 only 5 is left.
  noteBadRevisions(5, 6);
  expect([after(10), after(1000)]).toEqual([[5, 6], [5]]);
});

test('a spoiled file is no weak network, whatever it is called', () => {
  expect(isWeakNetwork(bundleError('hash mismatch: images/offline.png'))).toBe(false);
  expect(isWeakNetwork(new Error('ota_skip_network:probe'))).toBe(true);
});

// Milliseconds are cut to seconds, a revision of 0 adds nothing, and a bare 400 is no version
// name, so it gives no line.
test.each([
  ['V1.3.6 / 400', '1796196362123', 'v1.3.6 / 1796196362'],
  ['1.3.6', '0', 'v1.3.6'],
  ['400', '1796196362', ''],
])('the version line of %s and %s', (name, revision, line) => {
  expect(formatShellOtaLine(name, revision)).toBe(line);
});

// The host is what follows an @, and a similar ending doesn't make a subdomain. The .apk has to
// end the path: a query may follow it but can't supply it.
test.each([
  ['https://cdn.lumora.example/a.APK?v=1', true],
  ['https://files.lumora-listen.example/a.apk', true],
  ['../lumora.apk#top', true],
  ['http://lumora.example/a.apk', false],
  ['https://rented.object-storage.example/a.apk', false],
  ['https://lumora.example@foreign.example/a.apk', false],
  ['https://notlumora.example/a.apk', false],
  ['//foreign.example/a.apk', false],
  ['/\\foreign.example/a.apk', false],
  ['https:foreign.example/a.apk', false],
  ['ftp://lumora.example/a.apk', false],
  ['https://lumora.example/page?a.apk', false],
])('the package link %s is accepted: %s', (href, accepted) => {
  expect(isExternalApkHref(href)).toBe(accepted);
});

test("a package's file name never holds a path", () => {
  // A file name with a path in it is passed over for one built from the version; a version with a
  // path in it leaves the fixed name.
  expect(packageFileName({ apk_filename: '../a.apk', version_name: '1.4' }, '')).toBe('Lumorav1.4.apk');
  expect(packageFileName({ version_name: '/../1.4' }, '')).toBe('lumora.apk');
});
