import { installEarlyLook } from '../divineModeEarlyInit/page-mode/early-look';
import earlyLook from '../divineModeEarlyInit/page-mode/early-look.css' with { type: 'text' };
import { installPageMode, installPageServices } from '../divineModeEarlyInit/page-mode/facade';
import fullscreen from '../divineModeEarlyInit/page-mode/fullscreen.css' with { type: 'text' };
import lines from '../divineModeEarlyInit/page-mode/lines.css' with { type: 'text' };
import { installBackgroundExtras } from '../divineModeEarlyInit/page-mode/page-backgrounds';
import lists from '../divineModeEarlyInit/page-mode/page-lists.css' with { type: 'text' };
import pinyin from '../divineModeEarlyInit/page-mode/pinyin.css' with { type: 'text' };
import { runList } from '../kernel/run-list';

runList([
  installPageServices,
  installBackgroundExtras,
  () => installEarlyLook(earlyLook),
  () => installPageMode({ fullscreen, lines, pinyin, lists }),
]);
