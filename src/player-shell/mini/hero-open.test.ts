/*
 * Drives the hero opening through the window object that installHeroExpand fills. The default
 * context is one that takes the animation, so each refused case changes a single field of it.
 */
import { expect, test, vi } from 'vitest';
import { type HeroContext, installHeroExpand } from './hero-open';

type Looks = NonNullable<HeroContext['modeRegistry']>;

const looks = (id: string, owner: ReturnType<Looks['surfaceOwner']> = 'web-shell'): Looks => ({
  getModeId: () => id,
  surfaceOwner: () => owner,
});

function open(more: Partial<HeroContext>) {
  const panel = document.createElement('div');
  panel.hidden = true;
  const done = vi.fn();
  installHeroExpand();
  const tapped = {
    panel,
    EXPAND_MS: 50,
    modeRegistry: looks('color'),
    miniExpandPending: { reason: 'click' },
  };
  window.LmrPlayerHeroExpand!.runOpen({ ...tapped, ...more }, done);
  return { panel, done };
}

test('after a tap on the mini player the page rises from its start', async () => {
  const { panel, done } = open({});
  expect([panel.hidden, panel.className]).toEqual([false, 'is-hero-opening']);
  // `done` hangs on a timer of EXPAND_MS, here 50 ms, and the swap to is-expanded on an animation
  // frame, so neither has happened yet.
  expect(done).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(done).toHaveBeenCalledOnce());
  expect(panel.className).toBe('is-expanded');
  // Takes the class off the root element too, which the cases share, unlike the panel.
  window.LmrPlayerHeroExpand!.runClose({ panel });
  expect(document.documentElement.classList).not.toContain('lmr-hero-expand-active');
});

test.each<[string, Partial<HeroContext>]>([
  ['another way in', { miniExpandPending: null }],
  ['random listening', { modeRegistry: looks('random') }],
  ["the phone's own page", { modeRegistry: looks('color', 'native-ui') }],
])('%s opens without it', (_way, context) => {
  const { panel, done } = open(context);
  // A refusal calls `done` within runOpen and leaves the panel hidden, so nothing is awaited.
  expect([panel.hidden, done.mock.calls.length]).toEqual([true, 1]);
});
