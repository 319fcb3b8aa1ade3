/** One script for all controls of the player: the page asks for most of them in the same breath. */
import { installPlayKey } from './play-key';
import { installSideControls } from './side-controls';

installPlayKey();
installSideControls();
