import fullscreen from '../divineModeEarlyInit/page-mode/fullscreen.css' with { type: 'text' };
import lines from '../divineModeEarlyInit/page-mode/lines.css' with { type: 'text' };
import { installBackgroundExtras } from '../divineModeEarlyInit/page-mode/page-backgrounds';
import lists from '../divineModeEarlyInit/page-mode/page-lists.css' with { type: 'text' };
import { installPageParts } from '../divineModeEarlyInit/page-mode/page-parts';
import pinyin from '../divineModeEarlyInit/page-mode/pinyin.css' with { type: 'text' };
import { runList } from '../kernel/run-list';

runList([installBackgroundExtras, () => installPageParts({ fullscreen, lines, pinyin, lists })]);
