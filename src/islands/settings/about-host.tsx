/** The smallest island, to try the machinery with: it draws only on a page that is given an `about-view-host`. */
import { allowOnly, createChannel } from '../bridging';
import { createIsland, publishIsland } from '../island-frame';

const GREETING = 'Hello from the about island';

const island = createIsland({
  id: 'about',
  optIn: true,
  page: 'profile-about-overlay',
  probeKey: 'about-view',
  draw: () => <p>{GREETING}</p>,
});

const forAbout = () => ({
  snapshot: () => ({ title: GREETING, userId: 0, sabPx: 0 }),
  invoke: allowOnly({ switchTab: () => false }),
  ...createChannel(),
});

publishIsland('About', island);
Object.assign(window, { LmrViewBridge: { forAbout } });
