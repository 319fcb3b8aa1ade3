/** Shows what any room says with `toast`: in the toast bubble, or in a plain line until that has loaded. */
import { isNativeApp } from '../kernel/native-bridge';
import { onPageEvent } from '../kernel/page-events';
import { readText, removeStored, writeText } from '../kernel/storage/storage';
import { toast } from '../kernel/toast';

/** The bubble has times of its own. */
const LINE_MS = 2600;
/** What was being said as the page was left. */
const KEPT_KEY = 'lmr_toast_kept';
const BAD_NEWS =
  /失败|异常|错误|出错|取消|重试|请先|请核对|需要|无法|暂无|没|未|不能|不支持|不可用|不存在|为空|太慢/;

/** What the user has cancelled on purpose is no bad news. */
const isBadNews = (text: string) => BAD_NEWS.test(text.replace(/已取消|^取消(?=.*成功$)/, ''));

export function bindToasts(): void {
  const line = document.getElementById('toast')!;
  let timer = 0;
  let said = '';

  function say(text: string): void {
    // What the browser says of an address that it can't play helps nobody.
    if (!text || /no supported source/i.test(text)) return;
    clearTimeout(timer);
    said = text;
    line.hidden = window.View?.lmrNotify?.(text, '', isBadNews(text) ? 'warn' : 'ok') === true;
    if (!line.hidden) line.textContent = text;
    timer = window.setTimeout(() => {
      said = '';
      line.hidden = true;
    }, LINE_MS);
  }

  onPageEvent('lmr-toast', detail => say(String(detail ?? '')));
  if (isNativeApp()) return;
  // A browser's page loads anew after signing in or out, perhaps before the user has read what it says.
  const [entry] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  if (entry?.type === 'reload') toast(readText(KEPT_KEY, '', 'session'));
  removeStored(KEPT_KEY, 'session');
  window.addEventListener('pagehide', ({ persisted }) => {
    if (said && !persisted) writeText(KEPT_KEY, said, 'session');
  });
}
