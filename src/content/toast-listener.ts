/** Shows what any room says with `toast`: in the toast bubble, or in a plain line until that has loaded. */
import { onPageEvent } from '../kernel/page-events';

const LINE_MS = 2600;
const BAD_NEWS =
  /失败|异常|错误|出错|取消|重试|请先|需要|无法|暂无|没|未|不能|不支持|不可用|不存在|为空|太慢/;

/** What the user has cancelled on purpose is no bad news. */
const isBadNews = (text: string) => BAD_NEWS.test(text.replace(/已取消|^取消(?=.*成功$)/, ''));

export function bindToasts(): void {
  const line = document.getElementById('toast')!;
  let timer = 0;
  onPageEvent('lmr-toast', detail => {
    const text = String(detail ?? '');
    // What the browser says of an address that it can't play helps nobody.
    if (!text || /no supported source/i.test(text)) return;
    clearTimeout(timer);
    line.hidden = window.View?.lmrNotify?.(text, '', isBadNews(text) ? 'warn' : 'ok') === true;
    if (line.hidden) return;
    line.textContent = text;
    timer = window.setTimeout(() => {
      line.hidden = true;
    }, LINE_MS);
  });
}
