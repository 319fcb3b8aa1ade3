import { openDocument } from '../player-shell/document/export-sheet';

window.LmrPlayerDocExport = { open: openDocument };
