/*
 * Adds the player document's styles to the page, then publishes openDocument as a global.
 */
import styles from '../player-shell/document/document.css' with { type: 'text' };
import { openDocument } from '../player-shell/document/export-sheet';

// The styles go in first, so they are in place before a caller can reach open.
document.head.append(Object.assign(document.createElement('style'), { textContent: styles }));
window.LmrPlayerDocExport = { open: openDocument };
