/** The bar of the bytes that the server has copied. */
import { clamp } from '../../kernel/clamp';
import { neededElement } from '../../kernel/element';

export interface Copied {
  done?: number | string;
  total?: number | string;
}

const KB = 1024;
const MB = KB * KB;

function size(bytes: number): string {
  if (bytes >= MB) return `${(bytes / MB).toFixed(1)} MB`;
  return bytes >= KB ? `${Math.round(bytes / KB)} KB` : `${bytes} B`;
}

export function paintCopied(copied: Copied | null): void {
  const done = Number(copied?.done) || 0;
  const total = Number(copied?.total) || 0;
  const share = total > 0 ? clamp(Math.trunc((100 * done) / total), 0, 100) : 0;
  neededElement('promote-stable-progress').hidden = false;
  neededElement('promote-stable-bar').setAttribute('aria-valuenow', String(share));
  neededElement('promote-stable-bar-fill').style.width = `${share}%`;
  const sizes = total > 0 ? `（${size(done)} / ${size(total)}）` : '';
  neededElement('promote-stable-bar-label').textContent = `已复制 ${share}%${sizes}`;
}
