/*
 * Opens a personal home three times, hiding it after each, and records which ids reach a fake
 * openHome. As the pages are already set, withPages loads no script and calls openHome without
 * waiting, so the ids can be compared straight away.
 */
import { expect, test } from 'vitest';
import { becomeUser, setUser } from '../../test/become-user';
import { mountMarkup } from '../../test/page';
import { installSocialLayers } from '../personal-home/social-layers';
import type { SocialPages } from '../personal-home/social-pages';
import { installPersonalHome } from './moments-entry';

test("a home opened for nobody is the last one shown, and for the next account that account's own", async () => {
  await mountMarkup('personal-home/personal-home.html');
  const opened: number[] = [];
  window.__lmrSocialPages = { openHome: id => void opened.push(id) } as SocialPages;
  setUser(1);
  installSocialLayers();
  installPersonalHome();
  const open = (user?: number) => {
    window.initPersonalHomePage!(user);
    window.LmrSocialOverlay!.hidePersonalHome();
  };
  open(7);
  open();
  becomeUser(2);
  open();
  expect(opened).toEqual([7, 7, 2]);
  setUser(0);
});
