import { installPlayerSheets } from '../player-shell/sheets/player-sheets';

installPlayerSheets();
