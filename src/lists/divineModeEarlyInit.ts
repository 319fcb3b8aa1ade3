/*
 * Sets up divine mode as soon as the script runs: page services first, then the early look, then
 * the named stages handed to runStack. The style sheets are imported as text, so they travel
 * inside this script and need no request of their own. Page mode is added just where the app's
 * player does not start the mode itself.
 */
import buttons from '../divine-mode/buttons.css' with { type: 'text' };
import characters from '../divine-mode/characters.css' with { type: 'text' };
import { versioned } from '../divine-mode/load-stack';
import { installMainSheet } from '../divine-mode/main-sheet';
import { installEarlyLook } from '../divine-mode/page-mode/early-look';
import earlyLook from '../divine-mode/page-mode/early-look.css' with { type: 'text' };
import { installPageMode, installPageServices } from '../divine-mode/page-mode/facade';
import { BACKGROUND_PLUGINS, installBackgroundHelpers } from '../divine-mode/plugins/background/backgrounds';
import { installDivineManager, installDivineTools, runStack } from '../divine-mode/stack';
import { installStage } from '../divine-mode/stage';

/** The app's player starts the mode itself. On another page this script comes alone, and brings the rest. */
const isHosted = window.LmrPlayerWebDoor?.part('web.autoInitOff') !== true;
/**
 * currentScript is null in a module or a later callback; the page's own address then stands in.
 */
const { src = location.href } = (document.currentScript ?? {}) as Partial<HTMLScriptElement>;

installPageServices();
installEarlyLook(earlyLook);
// The second script is looked up beside this one: from /js/a.js it becomes /js/divinePageMode.js,
// then passes through versioned.
if (isHosted) installPageMode(versioned(new URL('divinePageMode.js', src).href));
runStack({
  stage: installStage,
  divineModeTools: installDivineTools,
  divineModeStyles: () => installMainSheet(characters, buttons),
  starfieldGlow: installBackgroundHelpers,
  divineModeManager: () => installDivineManager(BACKGROUND_PLUGINS),
});
