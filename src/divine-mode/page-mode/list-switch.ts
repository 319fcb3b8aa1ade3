/** Follows the page from its short lyrics to its long ones and back. It tells only through `isLongMode`. */
import { DIVINE_MODE } from '../constants';
import { isDivine } from '../page-marks';
import { fillWithLongList } from './orientation';
import { all, force, later, type PageManager, unset } from './page-manager';

const { ATTR, DELAY } = DIVINE_MODE;
const POLL_MS = 100;

const LONG = '#lyric-content, #long-lyrics-container';
const SHORT = '#lyrics-container';

/** Gives the page its plain lines and its own lists back. */
export function releaseLists(manager: PageManager): void {
  for (const line of all(`[${ATTR.DIVINE_WRAPPED}], [${ATTR.MODE_SWITCHING}]`)) {
    manager.cleanupDivineChars(line);
    line.removeAttribute(ATTR.MODE_SWITCHING);
  }
  for (const list of all(`${LONG}, ${SHORT}`)) unset(list, 'display overflow min-height max-height');
}

function switchList(manager: PageManager, toLong: boolean): void {
  releaseLists(manager);
  const left = toLong ? SHORT : LONG;
  for (const list of all(left)) force(list, { display: 'none' });
  // The page goes on marking lines in the list that it has left.
  for (const line of all(`:is(${left}) :is(.lyric-line, .short-lyric-line)`))
    line.setAttribute(ATTR.MODE_SWITCHING, 'true');
  if (toLong) fillWithLongList(manager);
  later(manager, 'wrapCharTimer', toLong ? DELAY.APPLY_STYLES : DELAY.CONTAINER_CLEANUP, () =>
    manager.wrapCharactersForWave(),
  );
}

export const listSwitchMethods = {
  setupContainerCleanup(this: PageManager): void {
    let wasLong = Boolean(window.isLongMode);
    const checkModeChange = () => {
      if (wasLong === Boolean(window.isLongMode)) return;
      wasLong = !wasLong;
      if (isDivine()) switchList(this, wasLong);
    };
    this.setTimer('containerModeCheckInterval', window.setInterval(checkModeChange, POLL_MS));
  },
};
