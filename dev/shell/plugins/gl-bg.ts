import type { MakePlugin } from '../context';

/** The fog behind the player screen, and whether the page lies over that screen. */
export const glBg: MakePlugin<'LumoraGlBg'> = ({ screen }) =>
  screen
    ? {
        setActive: async ({ on, base }) => ({ on: screen.setFog(on, base) }),
        revealWeb: async () => screen.change({ revealed: true }),
        concealWeb: async () => screen.change({ revealed: false }),
      }
    : {};
