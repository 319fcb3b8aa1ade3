/*
 * Builds a cell after the local covers are installed and reads its src at once, which must already
 * name the carried file and not the media server.
 */
import { expect, test } from 'vitest';
import { installCoverLocal } from '../kernel/assets/cover-local';
import { buildSettings } from '../kernel/build-settings';
import { workCell } from './work-cell';

test('a cover that the app carries is never asked of the server, not even at the first painting', () => {
  installCoverLocal();
  const cell = workCell({ id: 1, cover_url: `${buildSettings.mediaBase}/avasuiji/7.jpg` });
  expect(cell.querySelector('img')!.getAttribute('src')).toBe('avasuiji/7.webp');
});
