/*
 * Checks which manifest answers are kept for later, using a fake server. Each test takes the time
 * first, so that manifestSince(start) can return only an answer stored since then. A null there
 * proves that nothing was kept or that it was dropped again.
 */
import { expect, test } from 'vitest';
import { fakeServer } from '../../test/fake-server';
import { emitPageEvent } from '../kernel/page-events';
import { writeText } from '../kernel/storage/storage';
import { SESSION_KEY } from '../kernel/storage/stored-keys';
import { fetchNewestManifest, fetchRemoteManifest, manifestSince } from './manifest';
import { createUpdateChecks } from './page/update-checks';

/**
 * The revision must count as more than 0, since fetchRemoteManifest stores no other.
 */
const MANIFEST = { success: true, revision: '20990101', files: [] };

test('the newest release of all is asked for by name, and never kept for the phone to install', async () => {
  const start = Date.now();
  const sent = fakeServer({ 'native-ota-manifest.php': MANIFEST });
  expect((await fetchNewestManifest(1000)).revision).toBe('20990101');
  expect(sent[0]!.headers.get('X-LMR-Channel')).toBe('latest');
  expect(manifestSince(start)).toBeNull();
});

test('what one account is offered is not kept for the next', async () => {
  const start = Date.now();
  // The server calls this while it answers, which lets the second half of the test change the
  // session in the middle of a request.
  let meanwhile = () => {};
  fakeServer({
    'native-ota-manifest.php'() {
      meanwhile();
      return MANIFEST;
    },
  });
  createUpdateChecks();
  await fetchRemoteManifest(1000);
  expect(manifestSince(start)?.revision).toBe('20990101');
  emitPageEvent('lmr-account-changed', { from: 1, to: 2 });
  expect(manifestSince(start)).toBeNull();

  // The session now differs between the two readings in fetchRemoteManifest, so the answer is
  // returned but not stored.
  meanwhile = () => void writeText(SESSION_KEY, 'of the next account');
  await fetchRemoteManifest(1000);
  expect(manifestSince(start)).toBeNull();
});
