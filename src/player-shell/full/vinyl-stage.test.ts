/*
 * Builds the record player on the page's real markup and checks its cover and its two tap targets.
 * The markup has to be mounted before create, which is handed the elements themselves.
 */
import { expect, test, vi } from 'vitest';
import { mountMarkup } from '../../../test/page';
import { installVinylStage } from './vinyl-stage';

test('the record shows any cover, and a tap on its arm is no tap on the stage', async () => {
  window.LMR_CONTENT_CONFIG = { mediaBase: location.origin } as Window['LMR_CONTENT_CONFIG'];
  await mountMarkup('player-shell/full/full-player.html');
  const el = <T extends HTMLElement>(id: string) => document.getElementById(id) as T;
  const [onStageClick, onTonearmClick] = [vi.fn(), vi.fn()];
  installVinylStage();
  const vinyl = window.LmrVinylStage!.create({
    stageEl: el('full-vinyl-stage'),
    albumArtEl: el('full-album-art'),
    discImgEl: el('full-album-art-disc'),
    labelEl: el('full-album-art-label'),
    tonearmEl: el('full-tonearm'),
    onStageClick,
    onTonearmClick,
  });

  const picture = () => el('full-album-art-label').style.backgroundImage;
  // The address holds a quote, a backslash and a line feed. The first two must come out behind a
  // backslash and the line feed as "\a ", or the CSS string would break.
  vinyl.setCoverUrl('https://media.example/a"b\\c\n.png');
  expect(picture()).toBe('url("https://media.example/a\\"b\\\\c\\a .png")');
  // A blank address clears the picture.
  vinyl.setCoverUrl(' ');
  expect(picture()).toBe('');

  // The arm lies within the stage, so without its stopPropagation the first count would be 1.
  el('full-tonearm').click();
  expect([onStageClick.mock.calls.length, onTonearmClick.mock.calls.length]).toEqual([0, 1]);
  el('full-album-art').click();
  expect(onStageClick).toHaveBeenCalledTimes(1);
});
