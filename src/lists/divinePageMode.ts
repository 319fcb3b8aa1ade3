/*
 * Adds the later half of page mode: the background extras, then the page parts with their four
 * style sheets. The sheets are imported as text and handed over by name.
 */
import fullscreen from '../divine-mode/page-mode/fullscreen.css' with { type: 'text' };
import lines from '../divine-mode/page-mode/lines.css' with { type: 'text' };
import { installBackgroundExtras } from '../divine-mode/page-mode/page-backgrounds';
import lists from '../divine-mode/page-mode/page-lists.css' with { type: 'text' };
import { installPageParts } from '../divine-mode/page-mode/page-parts';
import pinyin from '../divine-mode/page-mode/pinyin.css' with { type: 'text' };
import { runList } from '../kernel/run-list';

// The arrow is there because installPageParts needs its sheets as an argument.
runList([installBackgroundExtras, () => installPageParts({ fullscreen, lines, pinyin, lists })]);
