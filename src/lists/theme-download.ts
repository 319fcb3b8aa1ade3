/*
 * Installs the theme pack download once, when the script loads.
 */
import { installPackFetch } from '../player-shell/mode/themes/pack-download';

installPackFetch();
