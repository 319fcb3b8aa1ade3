import buttons from '../divineModeEarlyInit/buttons.css' with { type: 'text' };
import characters from '../divineModeEarlyInit/characters.css' with { type: 'text' };
import { installMainSheet } from '../divineModeEarlyInit/main-sheet';
import {
  BACKGROUND_PLUGINS,
  installBackgroundHelpers,
} from '../divineModeEarlyInit/plugins/background/backgrounds';
import { installDivineManager, installDivineTools, runStack } from '../divineModeEarlyInit/stack';
import { installStage } from '../divineModeEarlyInit/stage';

runStack({
  stage: installStage,
  divineModeTools: installDivineTools,
  divineModeStyles: () => installMainSheet(characters, buttons),
  starfieldGlow: installBackgroundHelpers,
  divineModeManager: () => installDivineManager(BACKGROUND_PLUGINS),
});
