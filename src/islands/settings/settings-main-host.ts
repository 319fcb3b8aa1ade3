/** The main list of the settings. Which rows show, and what they say, is read from the classic ones. */
import { follow } from '../bridging';
import { createIsland, publishIsland } from '../island-frame';
import type { ViewApp } from '../view-runtime';
import {
  CLASSIC,
  forSettingsMain,
  OVERLAY,
  readAutoApk,
  readAutoApkState,
  type SettingsMainBridge,
} from './settings-actions';
import { createSettingsList } from './settings-list';

declare global {
  interface Window {
    /** The list by itself, in any element; without a bridge it is a preview. */
    LmrViewSettingsMain?: { mount(el: Element, bridge?: SettingsMainBridge): ViewApp };
  }
}

const bridge = forSettingsMain();
const island = createIsland({
  id: 'settings-main',
  page: OVERLAY,
  classic: CLASSIC,
  probeKey: 'lmr-view-settings-main',
  onOpen: () => follow(CLASSIC, () => bridge.emit('change')),
  draw: createSettingsList(bridge),
});

window.LmrViewSettingsMain = { mount: (el, given) => window.View!.app(el, createSettingsList(given)) };
publishIsland('SettingsMain', island, { forSettingsMain, readAutoApk, readAutoApkState });
