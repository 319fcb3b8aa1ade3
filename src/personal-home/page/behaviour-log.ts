/** What a user did lately, day by day, for the staff. */
import { isStaff } from '../../kernel/account';
import { neededElement } from '../../kernel/element';
import { html, paint } from '../../kernel/html';
import { loadScript } from '../../kernel/load-script';
import { probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { messageOf, sentenceOf } from '../../kernel/request/message-of';
import { retryLine } from '../../kernel/retry-line';
import { textOf } from '../../kernel/text/ragged';
import { onAction, paintNote } from '../../moments/moment-parts';
import { readPage } from '../../moments/moments-api';
import { createDialogLayer } from '../../native/layers/dialog-layer';

/**
 * Both address forms of a personal home; links that match are opened in the layer instead of being
 * followed.
 */
const HOME_LINK = /personal-home\.php|zanfer\.php\?page=personal-home/;

/**
 * One sheet serves every user, so the id is asked for at each request and not kept. A tap on the
 * button loads the days, the days paint the tabs, and the first tab loads its own log.
 */
export function createBehaviourLog(userId: () => number) {
  const sheet = neededElement('userBehaviorOverlay');
  const button = neededElement('userBehaviorLogBtn');
  const tabs = neededElement('ubDateTabs');
  const body = neededElement('ubBody');
  // Forgetting hangs on the layer's hiding and not on the close button, so the other ways to hide
  // the layer also drop a running request.
  const layer = createDialogLayer(sheet, 'user-behavior', { focus: '#ubClose', onHide: forget });
  const latest = createLatest();

  // Only the fresh answer is used. The list of days is asked for without a date.
  const ask = (file: string, date?: string) => readPage(file, { user_id: userId(), date }, 2, 'phome').fresh;

  // Starts a new turn and gives the check to ask after each await. The busy mark goes only when
  // that turn is still the current one, so a late answer can't clear it while a newer request is
  // running.
  function wait(): () => boolean {
    body.setAttribute('aria-busy', 'true');
    paint(
      body,
      html`<div class="lmr-empty"><span class="lmr-spin" aria-hidden="true"></span>正在加载...</div>`,
    );
    const current = latest.begin();
    return () => {
      if (current()) body.removeAttribute('aria-busy');
      return current();
    };
  }

  async function showDay(tab: HTMLElement): Promise<void> {
    for (const other of tabs.querySelectorAll('button')) {
      // classList.toggle returns whether the class is on afterwards, so the class and
      // aria-selected can't differ.
      other.setAttribute('aria-selected', String(other.classList.toggle('active', other === tab)));
      other.classList.toggle('is-active', other === tab);
      // Only the chosen tab is in the Tab order; the others are reached with the arrow keys.
      other.tabIndex = other === tab ? 0 : -1;
    }
    body.setAttribute('aria-labelledby', tab.id);
    // Taken before the first await. The probe in the catch needs the user that was asked about,
    // and by then the page may show another.
    const [date, user_id, arrived] = [tab.dataset['date'], userId(), wait()];
    try {
      // Started without waiting, so that it loads beside the log. Both must be there before the
      // markup goes in, since this script defines the cleaning function; if either fails, the
      // retry line appears.
      const cleaner = loadScript(`${window.LMR_CONTENT_CONFIG!.contentScriptBase}clean-markup.js`);
      const [answer] = await Promise.all([ask('user-behavior-log.php', date), cleaner]);
      if (!arrived()) return;
      body.replaceChildren(window.__lmrCleanMarkup!(textOf(answer['html'])));
      // This also covers a log of which nothing was left after cleaning.
      if (!body.hasChildNodes()) paintNote(body, '暂无数据');
    } catch (error) {
      if (!arrived()) return;
      body.replaceChildren(retryLine(`加载失败：${sentenceOf(error, '网络错误')}`, () => showDay(tab)));
      probe('personal-home.behavior', {
        reason: messageOf(error) || 'fail',
        user_id,
        date,
        key: `${user_id}|${date}`,
      });
    }
  }

  async function loadDays(): Promise<void> {
    const arrived = wait();
    // Null stands for a failed request, which gets a retry line; an answer without days gets a
    // plain note.
    const answer = await ask('user-behavior-dates.php').catch(() => null);
    if (!arrived()) return;
    if (!answer) return body.replaceChildren(retryLine('加载失败', loadDays));
    const days = (Array.isArray(answer['dates']) ? answer['dates'] : []).map(textOf).filter(Boolean);
    // A day such as 2024-03-05 is labelled 03-05 and keeps its full form in data-date. The id is
    // what showDay names in aria-labelledby.
    const buttons = days.map(
      day =>
        html`<button id="ubTab-${day}" class="ub-tab lmr-tab" type="button" role="tab" aria-controls="ubBody" data-do="day" data-date="${day}">${day.slice(5, 10)}</button>`,
    );
    paint(tabs, html`${buttons}`);
    if (days.length) await showDay(tabs.firstElementChild as HTMLElement);
    else paintNote(body, '最近无访问记录');
  }

  // The turn is dropped first, so that an answer still on its way can't fill the sheet after it
  // was emptied.
  function forget(): void {
    latest.drop();
    tabs.replaceChildren();
    paintNote(body, '请选择日期');
  }

  const close = () => void layer.hide();

  button.addEventListener('click', () => {
    layer.show();
    void loadDays();
  });
  onAction(sheet, { close, day: showDay });
  sheet.addEventListener('click', event => {
    const href = (event.target as Element).closest('a.ub-link')?.getAttribute('href') ?? '';
    if (event.target === sheet) close();
    if (!HOME_LINK.test(href)) return;
    // From here on the link is taken over, so one to a home without a numeric uid leads nowhere.
    event.preventDefault();
    event.stopPropagation();
    // For personal-home.php?uid=4 this gives 4. The leading ? or & keeps a longer name that ends
    // in uid from matching.
    const uid = /[?&]uid=(\d+)/.exec(href)?.[1];
    if (!uid) return;
    close();
    window.switchToPersonalHomePage!(uid);
  });
  sheet.addEventListener('keydown', ({ key, target }) => {
    const all = [...tabs.querySelectorAll('button')];
    const at = all.indexOf(target as HTMLButtonElement);
    const step = key === 'ArrowRight' ? 1 : key === 'ArrowLeft' ? -1 : 0;
    if (at < 0 || !step) return;
    // Wraps at both ends. With three tabs, right from the last gives 3 % 3 = 0, the first; left
    // from the first gives -1 % 3 = -1, which at() reads as the last.
    const tab = all.at((at + step) % all.length)!;
    tab.focus();
    void showDay(tab);
  });

  return {
    reset(): void {
      close();
      neededElement('adminActions').hidden = !isStaff();
    },
  };
}
