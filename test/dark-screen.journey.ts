/*
 * Plays a work in the shell, lets it run out while the phone sleeps, and checks that another one
 * follows and that the woken app shows it as playing.
 */
import { expect, test } from 'vitest';
import { openApp } from './journey.ts';

test('a tapped work sounds on with the screen dark, and the app wakes up on the one that followed', async () => {
  const { page } = await openApp({ user: 'demo', shell: true });
  /** What the phone's engine sounds, as the lock screen shows it. */
  const heard = () =>
    page.evaluate(() => {
      const { engine } = window.__shell!.phone;
      return engine.state().isPlaying ? engine.chrome.title : '';
    });
  const patience = { timeout: 15_000, interval: 100 };

  await page.locator('#home-work-grid .home-work-item').first().tap();
  await expect.poll(heard, patience).not.toBe('');
  const first = await heard();
  await page.evaluate(() => {
    const { phone } = window.__shell!;
    phone.sleep();
    // Half a second before the end, so that the work ends by itself in the dark.
    phone.engine.seek(phone.engine.state().duration - 0.5);
  });
  // Silence between two works reads as '' and is no follower yet, so it is waited out like the
  // first title.
  await expect.poll(async () => ['', first].includes(await heard()), patience).toBe(false);
  const following = await heard();

  await page.evaluate(() => window.__shell!.phone.wake());
  await page.locator('#mini-title', { hasText: following }).waitFor();
  await page.locator('#mini-play-icon[alt="暂停"]').waitFor();
});
