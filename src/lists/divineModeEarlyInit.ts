import buttons from '../divineModeEarlyInit/buttons.css' with { type: 'text' };
import characters from '../divineModeEarlyInit/characters.css' with { type: 'text' };
import { versioned } from '../divineModeEarlyInit/load-stack';
import { installMainSheet } from '../divineModeEarlyInit/main-sheet';
import { installEarlyLook } from '../divineModeEarlyInit/page-mode/early-look';
import earlyLook from '../divineModeEarlyInit/page-mode/early-look.css' with { type: 'text' };
import { installPageMode, installPageServices } from '../divineModeEarlyInit/page-mode/facade';
import {
  BACKGROUND_PLUGINS,
  installBackgroundHelpers,
} from '../divineModeEarlyInit/plugins/background/backgrounds';
import { installDivineManager, installDivineTools, runStack } from '../divineModeEarlyInit/stack';
import { installStage } from '../divineModeEarlyInit/stage';

/** The app's player starts the mode itself. On another page this script comes alone, and brings the rest. */
const isHosted = window.LmrPlayerWebDoor?.part('web.autoInitOff') !== true;
const { src = location.href } = (document.currentScript ?? {}) as Partial<HTMLScriptElement>;

installPageServices();
installEarlyLook(earlyLook);
if (isHosted) installPageMode(versioned(new URL('divinePageMode.js', src).href));
runStack({
  stage: installStage,
  divineModeTools: installDivineTools,
  divineModeStyles: () => installMainSheet(characters, buttons),
  starfieldGlow: installBackgroundHelpers,
  divineModeManager: () => installDivineManager(BACKGROUND_PLUGINS),
});
