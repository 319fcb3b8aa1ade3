/** Other tabs and pages of the site learn from the storage what was read here, and tell of theirs in the same way. */
import { writeText } from '../kernel/storage/storage';

type Flag = 'notificationUpdated' | 'messageReadUpdated' | 'messageBadgeUpdated';

/** Only the change counts, not the value. */
export const tellOtherPages = (flag: Flag, prefix = '') => void writeText(flag, prefix + Date.now());

export function hearOtherPages(reactions: Record<Flag, () => void>): void {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (newValue && key && key in reactions) reactions[key as Flag]();
  });
}
