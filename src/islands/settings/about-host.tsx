/** The smallest island, to try the machinery with: it draws only on a page that is given an `about-view-host`. */
import { createIsland, publishIsland } from '../island-frame';

publishIsland(
  'About',
  createIsland({ id: 'about', optIn: true, draw: () => <p>Hello from the about island</p> }),
);
