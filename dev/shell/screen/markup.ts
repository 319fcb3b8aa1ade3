/*
 * Builds the markup of the player screen: the fixed frame, a row for each cue, and the rows of the
 * open list. Elements name their action in `data-key` and, for lines and choices, carry its
 * argument in `data-value`, so a row needs no handler of its own. Title, times, hint and toast
 * stand empty in the frame.
 */
import { html, type Markup } from '../../../src/kernel/html';
import type { ScreenCue } from '../../../src/kernel/native-bridge';
import type { Model } from './model';

const HAN = /\p{Script=Han}/u;
const REFERENCES: Record<string, string> = { '&amp;': '&', '&lt;': '<', '&gt;': '>', '&quot;': '"' };
const SLEEP_MINUTES = [10, 15, 30, 60, 90];

/**
 * The names used in the frame are those that `keyLooks` answers for, so a new key needs an entry
 * in both places.
 */
const key = (name: string, label: string, icon: string) =>
  html`<button type="button" class="key" data-key="${name}" aria-label="${label}"><i class="lmr-i lmr-i-${icon}"></i><b></b></button>`;

export const SCREEN = html`
  <main class="screen" aria-label="播放器">
    <div class="back"><div class="scene"></div><canvas class="fog"></canvas><div class="meteors"><i></i><i></i><i></i></div></div>
    <header>
      ${key('close', '返回', 'down')}
      <div class="names"><h1></h1><p></p></div>
      ${key('search', '搜索', 'search')}
    </header>
    <button type="button" class="record" data-key="view" aria-label="切换长短字幕">
      <span class="disc"></span><span class="label"></span><span class="arm"></span>
    </button>
    <div class="lyrics" data-key="view" tabindex="0" role="group" aria-label="字幕"></div>
    <div class="row actions">
      ${key('mode', '播放模式', 'palette')}${key('translation', '译文', 'translate')}${key('pinyin', '拼音', 'pinyin')}
      ${key('like', '点赞', 'like')}${key('favorite', '收藏', 'heart')}${key('tingdan', '加入听单', 'list-add')}
      ${key('comments', '评论', 'comment')}${key('share', '分享', 'share')}
    </div>
    <div class="progress">
      <time>0:00</time><input type="range" min="0" max="1" step="0.001" value="0" aria-label="播放进度"><time></time>
    </div>
    <p class="hint" role="status"></p>
    <div class="row transport">
      ${key('loop', '循环', 'loop-list')}${key('lyricPrev', '上一句', 'line-prev')}${key('prev', '上一首', 'prev')}
      ${key('rotate', '横屏', 'rotate')}${key('play', '播放', 'play')}${key('lock', '锁定', 'unlock')}
      ${key('next', '下一首', 'next')}${key('lyricNext', '下一句', 'line-next')}${key('queue', '播放列表', 'queue')}
    </div>
    <div class="row foot">
      ${key('sleep', '定时停止播放', 'timer')}${key('followOff', '关闭跟读', 'close')}${key('randomPick', '选择标签', 'tag')}
      ${key('download', '下载到本地', 'download')}${key('effect', '特效', 'star')}${key('audio', '背景音', 'mute')}
      ${key('myRead', '我的跟读', 'mic')}${key('study', '学习', 'book')}
    </div>
    <div class="lists" data-key="nothing" hidden><div class="list" role="dialog"></div></div>
    <p class="toast" role="status" hidden></p>
  </main>`;

/**
 * Each reference is decoded once, in a single pass: an escaped ampersand followed by `lt;` ends as
 * the written-out reference, not as a bracket.
 */
const plain = (text: string) => text.replace(/&(amp|lt|gt|quot);/g, reference => REFERENCES[reference]!);

export function cueRow(cue: ScreenCue, index: number): Markup {
  // Syllables are used up from the left, one for each Han character, while other characters take
  // none. With `ni hao` and the text 你，好 the comma is passed over and 好 still gets `hao`. Once
  // they run out, the remaining characters stand without a reading.
  const syllables = cue.py.split(' ').filter(Boolean);
  const sign = (letter: string) =>
    HAN.test(letter) && syllables.length
      ? html`<span class="sign"><small>${syllables.shift()}</small>${letter}</span>`
      : letter;
  // Given line breaks win over the newlines in the text. All lines draw on the same syllables, so
  // they have to be built in order. Spreading splits a line by code points, which keeps rare
  // characters outside the basic plane whole.
  const lines = (cue.breakLines.length ? cue.breakLines : cue.text.split('\n')).map(
    line => html`<div><span data-key="line" data-value="${index}">${[...plain(line)].map(sign)}</span></div>`,
  );
  const meaning = cue.yi && html`<p class="yi">${plain(cue.yi)}</p>`;
  return html`<div class="cue is-${cue.align} ${cue.meta && 'is-meta'}">${lines}${meaning}</div>`;
}

const choice = (name: string, value: string | number, label: string, isOn = false) =>
  html`<button type="button" data-key="${name}" data-value="${value}" aria-current="${String(isOn)}">${label}</button>`;

/**
 * The lists are functions, so rows are built just for the one that is open; the cancel row comes
 * after them.
 */
export function listRows({ list, queue, queueIndex, modes, modeId, sleep }: Model): Markup {
  const lists = {
    '': () => [],
    // The value is the place in the queue, so a track that stands there twice gives two rows that
    // can be told apart. A missing artist leaves the title without the dot.
    queue: () =>
      queue.map(({ title, artist }, at) =>
        choice('queuePick', at, [title, artist].filter(Boolean).join(' · '), at === queueIndex),
      ),
    mode: () => modes.map(({ id, label }) => choice('modePick', id, label, id === modeId)),
    // The values are seconds: 15 minutes gives 900. Stopping has the value 0 and is offered only
    // while a timer is active.
    sleep: () => [
      SLEEP_MINUTES.map(minutes => choice('sleepPick', minutes * 60, `${minutes}分钟`)),
      sleep.active && choice('sleepPick', 0, '停止计时'),
    ],
    share: () => [choice('shareSystem', '', '微信'), choice('shareCopy', '', '复制链接')],
  };
  return html`${lists[list]()}${choice('nothing', '', '取消')}`;
}
