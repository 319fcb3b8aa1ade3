import { expect, test, vi } from 'vitest';
import { mountMarkup } from '../../../test/page';
import { QUIET_APP } from '../../../test/quiet-app';
import { createPartRegistry } from '../../kernel/part-registry';
import { findPageElements } from '../full/page-elements';
import { installImmersiveModes } from './immersive-modes';
import { installCoverColour } from './queue-colour';

test('the fog gets the work’s plain colour, which it makes vivid itself', async () => {
  window.LumoraNativeApp = QUIET_APP as never;
  window.LmrPlayerWebDoor = createPartRegistry();
  installCoverColour();
  installImmersiveModes();
  await mountMarkup('player-shell/full/full-player.html');
  await mountMarkup('player-shell/mode/mode-picker.html');
  const setCover = vi.fn();
  window.LmrPlayerWebDoor.register('web.fog2d', { setCover });
  window.LmrCoverColorExtractor!.setLast('/tu/565.webp', '#d7c8c2');
  const [cloud] = window.LmrPlayerWebDoor.part<{
    buildAll(): import('./mode-spec').PlayerVisualMode[];
  }>('web.immersiveModes')!.buildAll();
  const els = findPageElements();
  cloud!.onTrack!({ els, body: document.body, doc: document, panel: els.panel, track: null });
  expect([cloud!.id, setCover.mock.lastCall]).toEqual(['cloud', ['#d7c8c2']]);
});
