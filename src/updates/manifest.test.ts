import { expect, test } from 'vitest';
import { fakeServer } from '../../test/fake-server';
import { fetchNewestManifest, manifestSince } from './manifest';

test('the newest release of all is asked for by name, and never kept for the phone to install', async () => {
  const start = Date.now();
  const sent = fakeServer({ 'native-ota-manifest.php': { success: true, revision: '20990101', files: [] } });
  expect((await fetchNewestManifest(1000)).revision).toBe('20990101');
  expect(sent[0]!.headers.get('X-LMR-Channel')).toBe('latest');
  expect(manifestSince(start)).toBeNull();
});
