/** "调试": the owner switches the islands of this phone on and off. Their hosts read the switches later. */
import { element } from '../../kernel/element';
import { html, toElement } from '../../kernel/html';
import type { IslandEntry } from '../../kernel/open-island';
import { writeText } from '../../kernel/storage/storage';
import { onTap, write } from '../../native/account/form-parts';
import { bindStaffPage } from './staff-list';

type Entry = Omit<IslandEntry, 'file'>;

/** For a page on which no island has declared itself. */
const BUILT_IN: Entry[] = (
  [
    ['contact', '联系我们', true],
    ['settings-main', '设置页主界面', false],
    ['home', '首页推荐', false],
    ['player', '播放页播放钮', true],
    ['notify', '设置通知', true],
    ['privacy', '设置隐私', true],
    ['playback', '播放设置', true],
    ['history', '播放历史', true],
    ['favorites', '我的收藏', true],
    ['library', '我的听单', true],
    ['account', '账号与安全', true],
  ] as const
).map(([name, label, defaultOn]) => ({ key: `lmr-view-${name}`, label, defaultOn }));

/** The app's page has no place for it. */
const PLACELESS = 'lmr-view-about';
const THEN_RELOAD = '点第二项「刷新当前页面」后生效。';
const THEN_RESTART = '请杀进程冷启动后生效（只刷新页面可能不重置已加载的全局态）。';
const WRITE_FAILED = '写入失败：localStorage 不可用';
const RULE =
  '规则：点一下只改开关，不刷新；改完点第二项「刷新当前页面」再生效。未设置时按各岛默认值（标注「默认」）。';

const say = (text: string) => write('dev-debug-tip', text);

function islandList(): Entry[] {
  const declared = window.LMR_VIEW_ISLANDS;
  // An empty array is truthy, so its length has to be asked; otherwise the built-in entries would
  // not step in for it.
  return (declared?.length ? declared : BUILT_IN).filter(({ key }) => key !== PLACELESS);
}

/** Null when nothing is stored: an empty text is a value too. */
function readKey(key: string): string | null {
  // Merely touching localStorage can throw where the browser denies storage. That reads as
  // "nothing stored", so the defaults apply.
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/**
 * "island" is on, "off" and "legacy" are off, and anything else, nothing stored included, follows
 * the default. With nothing stored, contact is on and settings-main is off.
 */
function effectiveOf({ key, defaultOn }: Entry): boolean {
  const stored = readKey(key);
  return stored === 'island' || (defaultOn && stored !== 'off' && stored !== 'legacy');
}

/**
 * The mark for the default tells that nothing is stored, not that the value equals the default:
 * contact shows "开（默认）" when untouched and plain "开" once "island" is stored.
 */
const shownOf = (entry: Entry) =>
  `${effectiveOf(entry) ? '开' : '关'}${readKey(entry.key) === null ? '（默认）' : ''}`;

/** Rows stay as they are, so the one that was pressed keeps the focus. */
function renderValues(): void {
  const entries = islandList();
  // Finds its cells in the document by key, so rows must be attached before this runs. A cell
  // whose key is no longer listed keeps its text.
  for (const cell of document.querySelectorAll<HTMLElement>('[data-dev-val]')) {
    const entry = entries.find(({ key }) => key === cell.dataset['devVal']);
    if (entry) cell.textContent = shownOf(entry);
  }
  const lines = entries.map(
    entry => `${entry.key} = ${readKey(entry.key) ?? '（未设置）'} → ${shownOf(entry)}`,
  );
  write('dev-debug-status', [...lines, RULE].join('\n'));
}

function store(entries: Entry[], on: boolean, done: string, failed = WRITE_FAILED): void {
  // All keys are written first and judged afterwards. Calling every() directly on the entries
  // would stop at the first failure and leave the later ones untried.
  const written = entries.map(({ key }) => writeText(key, on ? 'island' : 'off')).every(Boolean);
  say(written ? done : failed);
  if (written) renderValues();
}

function makeAction(label: string, run: () => void): HTMLElement {
  const row = toElement(html`<button class="lmr-settings-row" type="button">${label}</button>`);
  row.addEventListener('click', run);
  return row;
}

/**
 * The value cell is made empty; renderValues fills it once the row is on the page.
 */
function makeRow(entry: Entry): HTMLElement {
  const row = makeAction(`${entry.label} View 岛`, () => {
    // Read at the tap and not when the row was built, so a second tap switches back.
    const on = !effectiveOf(entry);
    store([entry], on, `已设为${on ? '开' : '关'}。${THEN_RELOAD}`, `${WRITE_FAILED}（无痕/禁用？）`);
  });
  row.dataset['devKey'] = entry.key;
  row.append(
    toElement(
      html`<span class="lmr-settings-val lmr-settings-row-value" data-dev-val="${entry.key}"></span>`,
    ),
  );
  return row;
}

export function initDevDebug(): void {
  const list = element('dev-debug-list');
  const reload = element('btn-dev-debug-reload');
  if (!list || !reload) return;
  // Bound once, outside the opening handler. The button itself is reused at each opening and keeps
  // its listener, while the other rows are made anew.
  onTap(reload.id, () => {
    say('正在刷新…');
    location.reload();
  });
  bindStaffPage('btn-dev-debug', 'profile-dev-debug', () => {
    // The reload button must stay second: the messages send the user to "第二项". replaceChildren
    // moves the existing element there and drops the rows of the previous opening.
    list.replaceChildren(
      makeAction('一键开启所有 View 岛', () => store(islandList(), true, `已全部开启。${THEN_RESTART}`)),
      reload,
      ...islandList().map(makeRow),
      makeAction('一键回退：强制关闭所有 View 岛', () =>
        store(islandList(), false, `已全部关闭。${THEN_RELOAD}`),
      ),
    );
    renderValues();
    // Clears the message that an earlier visit left behind.
    say('');
  });
}
