/*
 * Runs the lyrics panel in a real browser on the full player's markup, because most of what is
 * expected here is measured from the layout. Before each test a new panel is built on new markup,
 * and its callbacks fill the shared lists of toasts and highlighted rows. A test then shows a
 * work, moves the time, steps, taps or scrolls, and reads the result from the page. Showing has to
 * come first and wait for a frame, since the panel paints a new work only in the next one. In the
 * timed samples the title is row 0 and a row lasts five seconds, so row n begins at second 5n.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as phone } from 'vitest/browser';
import { mountMarkup } from '../../../test/page';
import { mountDivine } from '../../divine-mode/divine-fixture';
import { installStateWrite } from '../../kernel/storage/state-write';
import { installPlayerSheets } from '../sheets/player-sheets';
import type { LyricWork } from './lyric-types';
import { sampleSrt, sampleWork } from './lyrics-fixture';
import { createLyricsPanel, type LyricsPanel } from './lyrics-panel';

/**
 * Five Han characters a line, matching the five syllables given for it below; the digits have no
 * syllable. With the title in front this makes 61 rows, and line i of this list is row i + 1.
 */
const LINES = Array.from({ length: 60 }, (_, i) => `第${i}句，天地人。`);
/**
 * Two of these differ in their id alone, so a test can change works while the text stays equal.
 */
const long = (id: number): LyricWork => ({
  id,
  title: '长文',
  yuanwen: LINES.join('\n'),
  srt: sampleSrt(['长文', ...LINES]),
  zhuyintxt: LINES.map(() => 'dì jù tiān dì rén').join(' '),
});
/**
 * The subtitles repeat the text's own lines, which this sample parts with a plain br. That gives
 * three rows, starting at 0, 5 and 10 seconds.
 */
const verse = (): LyricWork => {
  const work = sampleWork('蒹葭', { id: 7 });
  return { ...work, srt: sampleSrt(['蒹葭', ...work.yuanwen!.split('<br>')]) };
};

let panel: LyricsPanel;
let toasts: string[];
let heard: number[];
const $ = (id: string) => document.getElementById(id)!;
/**
 * The timeout is set inside the frame's callback and so runs after all callbacks of that frame. A
 * paint that the panel asked for before is therefore finished.
 */
const frame = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
const texts = (selector: string) => Array.from(document.querySelectorAll(selector), node => node.textContent);

beforeEach(async () => {
  installStateWrite();
  installPlayerSheets();
  await mountMarkup('player-shell/full/full-player.html');
  // A hidden player has no layout, and every measurement would be zero.
  $('panel-player').hidden = false;
  $('panel-player').classList.add('is-expanded', 'is-bg-color');
  toasts = [];
  heard = [];
  panel = createLyricsPanel({
    containerEl: $('full-lyrics-body'),
    scrollEl: $('full-lyrics-scroll'),
    btnPinyin: $('full-btn-pinyin'),
    btnTranslation: $('full-btn-translation'),
    onToast: text => toasts.push(text),
    onHighlight: index => heard.push(index),
  });
});

/**
 * setTrack makes its first rows and asks for its paint before it first waits, so one frame is
 * enough to see them.
 */
async function show(work: LyricWork): Promise<void> {
  panel.setTrack(work);
  await frame();
}

/** How far the middle of the current line is from the middle of its box. */
function offCentre(): number {
  const middle = (element: Element) => {
    const { top, height } = element.getBoundingClientRect();
    return top + height / 2;
  };
  return Math.abs(middle(document.querySelector('.lyric-line.active')!) - middle($('full-lyrics-scroll')));
}

test('the line that sounds is marked with its translation, and stays so in a pause', async () => {
  await show(verse());
  $('full-btn-translation').click();
  // Finds the marked row and the marked translation in page order. The title has no translation
  // and gives a single text.
  const current = () => texts('.lyric-line.is-active, .lyric-line.active-translation');
  const second = ['所谓伊人，在水一方。', '我想念的那个人，就在河水那一边。'];
  // Second 5 already belongs to row 1, since a start counts as part of its row. Second 99 lies
  // beyond the last end, 15, and the last row stays marked.
  for (const [time, expected] of [
    [0, ['蒹葭']],
    [5, ['蒹葭苍苍，白露为霜。', '芦苇一片青苍，露水结成白霜。']],
    [12, second],
    [99, second],
  ] as const) {
    panel.updateTime(time);
    expect(current()).toEqual(expected);
  }
  // The two -1 come from paints without a current row: the first showing and the tap on the
  // translation button. Second 99 adds nothing, because row 2 is current already.
  expect(heard).toEqual([-1, -1, 0, 1, 2]);
});

test('steps from line to line give the second to play from; lines without time only move on', async () => {
  expect(panel.seekLine(1)).toBeNull();
  await show(verse());
  // From a work just shown, the first step goes to row 1 and not to the title. The third finds no
  // row after the last one and gives its start, 10, again.
  expect([1, 1, 1, -1].map(step => panel.seekLine(step))).toEqual([5, 10, 10, 5]);
  await show({ ...verse(), id: 8, srt: '' });
  expect(panel.seekLine(1)).toBeNull();
  // The answer is null, yet the mark has moved to row 1.
  expect(texts('.lyric-line.active')).toEqual(['蒹葭苍苍，白露为霜。']);
});

test('a button shows only where the work has what it shows', async () => {
  await show(verse());
  $('full-btn-pinyin').click();
  expect(texts('.lyric-line[data-index="1"] .py-top').join(' ').trim()).toMatch(/^jiān jiā cāng cāng/);
  expect($('full-btn-pinyin').getAttribute('aria-pressed')).toBe('true');

  // The values 0 and 待更新 count as nothing stored, so this work has neither pinyin nor a
  // translation.
  await show({ id: 9, title: '题', yuanwen: '天地。', zhuyintxt: '0', biaotizhuyin: '0', yiwen: '待更新' });
  expect([$('full-btn-pinyin').hidden, $('full-btn-translation').hidden]).toEqual([true, true]);
  // A click from code reaches a hidden button too, which makes the panel's answer for missing
  // content testable.
  $('full-btn-pinyin').click();
  $('full-btn-translation').click();
  expect(toasts).toEqual(['暂无拼音', '暂无译文']);
});

test('a long text begins while the player still rises, and the last work asked for is shown', async () => {
  document.body.classList.add('lmr-full-player-open');
  try {
    await show(long(1));
    // The body says that the player is open and nothing says that it has settled, so only the
    // first 20 of 61 rows are made.
    expect(panel.getCues()).toHaveLength(20);
    panel.setTrack(long(2));
    panel.setTrack(verse());
    document.documentElement.classList.add('lmr-player-sheet-settled');
    // The panel looks every 40 ms whether the player rests, so 60 ms leave time for a look. The
    // two long works are waiting as well by then, and must not paint over the verse.
    await new Promise(resolve => setTimeout(resolve, 60));
    expect(texts('.lyric-line')).toHaveLength(3);
    await show(long(1));
    // The player is at rest now, so all rows come at once.
    expect(texts('.lyric-line')).toHaveLength(61);
  } finally {
    // These classes sit on body and html and would change how later tests begin.
    document.body.classList.remove('lmr-full-player-open');
    document.documentElement.classList.remove('lmr-player-sheet-settled');
  }
});

test('the current line stands in the middle, whatever changes around it', async () => {
  await show(long(1));
  // Second 151 lies in row 30, which lasts from 150 to 155. The pause after it lets the glide to
  // that row end.
  panel.updateTime(30 * 5 + 1);
  await new Promise(resolve => setTimeout(resolve, 500));
  expect(offCentre()).toBeLessThan(2);
  // This repaints at once, without a frame. The rows grow taller, and the current one has to be
  // back in the middle directly.
  panel.setShowPinyin(true);
  expect(offCentre()).toBeLessThan(2);

  $('panel-player').hidden = true;
  await frame();
  // Row 45 becomes current while nothing has a size, so it can be centred only after the player is
  // shown again.
  panel.updateTime(45 * 5 + 1);
  $('panel-player').hidden = false;
  await frame();
  expect(offCentre()).toBeLessThan(2);
});

test('a line that is too long for its box begins in sight; where it stands alone, all of it is', async () => {
  const words = '六国之士以五倍之地十倍之众发愤西向以攻山西千里之秦而不免于灭亡'.repeat(3);
  // One syllable for each of the 93 characters.
  const zhuyintxt = 'liù '.repeat(words.length);
  await show({ id: 9, title: '六国论', yuanwen: words, zhuyintxt, srt: sampleSrt(['六国论', words]) });
  const box = $('full-lyrics-scroll');
  const [stage, line] = [box.parentElement!, () => document.querySelector('.lyric-line.active')!];
  stage.style.cssText = 'flex: none; height: 200px';
  panel.updateTime(6);
  // Tells first whether the line's top is in sight, then whether its bottom is.
  const edges = () => {
    const [inner, outer] = [line().getBoundingClientRect(), box.getBoundingClientRect()];
    return [inner.top >= outer.top, inner.bottom <= outer.bottom];
  };
  await expect.poll(edges).toEqual([true, false]);
  $('panel-player').classList.replace('is-bg-color', 'is-bg-divine');
  stage.style.height = '360px';
  await expect.poll(edges).toEqual([true, true]);

  panel.setShowPinyin(true);
  panel.updateTime(7);
  // Second 7 is still in the same row. Even with this much text the syllables are expected at 11
  // pixels.
  expect(getComputedStyle(line().querySelector('.py-top')!).fontSize).toBe('11px');
});

test.each(['none', 'rotate(90deg)'])(
  'a line too long for any letters follows the voice (transform: %s), unless the reader scrolls in it',
  async transform => {
    // Each phrase has eight characters and a comma, nine signs in all, so phrase n starts at sign
    // 9n and the line has 108 signs.
    const phrases = Array.from(
      { length: 12 },
      (_, i) => `${i % 2 ? '以攻山西千里之秦' : '以五倍之地十倍之'}，`,
    );
    const words = phrases.join('');
    const zhuyintxt = 'zhuāng '.repeat(words.length);
    await show({ id: 9, title: '六国论', yuanwen: words, zhuyintxt, srt: sampleSrt(['六国论', words]) });
    $('panel-player').classList.replace('is-bg-color', 'is-bg-divine');
    $('panel-player').style.transform = transform;
    const box = $('full-lyrics-scroll');
    box.parentElement!.style.cssText = 'flex: none; height: 200px';
    panel.setShowPinyin(true);
    panel.updateTime(5.1);
    const line = document.querySelector('.lyric-line.active')!;
    mountDivine().wrapSingleLine(line);
    const signs = [...line.querySelectorAll('.divine-char')];
    expect(signs).toHaveLength(words.length);
    const inSight = (sign: Element) => {
      const [inner, outer] = [sign.getBoundingClientRect(), box.getBoundingClientRect()];
      // Judges a sign by its middle. The rectangles are upright boxes on the screen, so the same
      // test holds for the turned page.
      const [across, along] = [inner.x + inner.width / 2, inner.y + inner.height / 2];
      return across > outer.left && across < outer.right && along > outer.top && along < outer.bottom;
    };
    const unseen = (phrase: number) => signs.slice(phrase * 9, phrase * 9 + 9).filter(sign => !inSight(sign));
    // They appear one by one, and here only as far as the voice takes them.
    const steps = signs.map((sign, at) =>
      sign.animate({ opacity: [0, 1] }, { delay: 50 * at, duration: 500 }),
    );
    // Paused, the animations do not run on by themselves; their time changes only when code sets
    // it.
    for (const step of steps) step.pause();
    // Sign number at starts after 50 ms times its number, so sign 27, the first of phrase 3, has
    // begun from 1350 ms on.
    const hasBegun = (at: number) => Number(steps[at]!.currentTime) >= 50 * at;
    // The last step goes back from 11 to 5, so following has to work in both directions.
    for (const phrase of [0, 3, 7, 11, 5]) {
      // Aims at the middle of a phrase: the row starts at 5 and gives each of its 12 phrases 5/12
      // of a second. Phrase 3 is met at about 6.46.
      panel.updateTime(5 + (5 * (phrase + 0.5)) / 12);
      await expect.poll(() => unseen(phrase).length, { message: `phrase ${phrase}` }).toBe(0);
      expect(hasBegun(phrase * 9)).toBe(true);
    }
    expect(hasBegun(signs.length - 1)).toBe(false);

    // The touchmove tells the panel that the reader is scrolling. Second 9.9 is near the line's
    // end and would otherwise pull the box away from the top.
    box.dispatchEvent(new Event('touchmove'));
    box.scrollTop = 0;
    panel.updateTime(9.9);
    await frame();
    expect(box.scrollTop).toBe(0);
  },
);

test('on a page that is drawn turned, letters shrink no more than on an upright one', async () => {
  await show({ id: 9, title: '江雪', yuanwen: '千山鸟飞绝', srt: sampleSrt(['江雪', '千山鸟飞绝']) });
  $('panel-player').classList.replace('is-bg-color', 'is-bg-divine');
  // Turned by a quarter, an element's bounding rectangle has width and height exchanged, so
  // letters fitted by that rectangle would be measured against the wrong side.
  $('panel-player').style.transform = 'rotate(90deg)';
  $('full-lyrics-scroll').parentElement!.style.cssText = 'flex: none; height: 200px';
  panel.updateTime(6);
  await frame();
  await frame();
  expect(getComputedStyle(document.querySelector('.lyric-line.active')!).fontSize).toBe('40px');
});

test('who reads without a voice begins at the top and keeps the place', async () => {
  await show({ ...long(1), srt: '' });
  const scroller = $('full-lyrics-scroll');
  expect(scroller.scrollTop).toBe(0);
  scroller.scrollTop = 900;
  const box = scroller.getBoundingClientRect();
  // Names the row found at a fixed point near the top left of the box. Pinyin makes the rows above
  // taller, so the same answer means that the scroll position was corrected.
  const top = () =>
    document
      .elementFromPoint(box.left + 40, box.top + 60)!
      .closest('.lyric-line')
      ?.getAttribute('data-index');
  const before = top();
  panel.setShowPinyin(true);
  expect(top()).toBe(before);
  await show({ ...long(2), srt: '' });
  expect(scroller.scrollTop).toBe(0);
});

test('pinyin of a long text is there wherever the reader looks', async () => {
  await show(long(1));
  panel.setShowPinyin(true);
  // Only part of the 61 rows gets its pinyin at once.
  expect(document.querySelectorAll('.lyric-line.pinyin-mode').length).toBeLessThan(30);
  // First far down, then back up to a stretch that the jump passed over.
  for (const top of [2000, 800]) {
    $('full-lyrics-scroll').scrollTop = top;
    // The scroll event arrives with the next frame; the second one leaves room for work that is
    // itself put off by a frame.
    await frame();
    await frame();
    const box = $('full-lyrics-scroll').getBoundingClientRect();
    const inSight = Array.from(document.querySelectorAll('.lyric-line')).filter(line => {
      const { top, bottom } = line.getBoundingClientRect();
      // A row counts as soon as any part of it shows, so rows cut by an edge need pinyin too.
      return bottom > box.top && top < box.bottom;
    });
    expect(inSight.every(line => line.classList.contains('pinyin-mode'))).toBe(true);
  }
});

test('a finger that lay on the text while the next work began lets go of it', async () => {
  await show(long(1));
  const touched = document.querySelector('.lyric-line')!;
  // The touch bubbles up to the scrolling box. Once a touched line is off the page, its touchend
  // no longer gets there, and a panel that went on waiting for it would stop following the time.
  touched.dispatchEvent(new Event('touchstart', { bubbles: true }));
  await show(long(2));
  touched.dispatchEvent(new Event('touchend', { bubbles: true }));
  panel.updateTime(30 * 5 + 1);
  await expect.poll(offCentre, { timeout: 3000 }).toBeLessThan(2);
});

test.for([
  ['早发白帝城', 7],
  ['蒹葭', 4],
] as const)(
  'with pinyin the verses of %s stand in columns, and no syllables touch',
  async ([title, length]) => {
    const work = sampleWork(title, { id: 3 });
    // The samples write their breaks both as br and as br with a slash.
    await show({ ...work, srt: sampleSrt([title, ...work.yuanwen!.split(/<br\/?>/)]) });
    $('full-lyrics-panel').style.width = '360px';
    panel.setShowPinyin(true);
    panel.updateTime(6);
    const tops = [...document.querySelectorAll('.lyric-line:not(.is-heading) .py-top:not(:empty)')].map(
      top => {
        // A range measures the letters themselves; the element's own box may be wider than its
        // syllable.
        const range = new Range();
        range.selectNodeContents(top);
        return range.getBoundingClientRect();
      },
    );
    const columns = new Set(tops.map(({ left, right }) => Math.round((left + right) / 2)));
    // Four-character phrases may stand below each other, giving 4 columns, or two to a line,
    // giving 8. Those of seven have to share 7 columns.
    expect(columns.size).toBeOneOf(length === 4 ? [4, 8] : [7]);
    expect(new Set(tops.slice(0, length).map(({ top }) => top)).size, 'a verse keeps to one line').toBe(1);
    // Compares each syllable with the one before it and skips pairs on different lines, whose
    // distance means nothing.
    const gaps = tops
      .slice(1)
      .flatMap((box, i) => (box.top === tops[i]!.top ? [box.left - tops[i]!.right] : []));
    expect(Math.min(...gaps)).toBeGreaterThanOrEqual(3);
  },
);

test('the look of a line is judged when its colour has settled', async () => {
  const faults: unknown[] = [];
  const accept = (name: string, { reason }: { reason?: string }) =>
    name === 'color-mode.lyrics' && faults.push(reason);
  // Stands in for the log and keeps only the reasons reported for the look of lyrics.
  vi.stubGlobal('LumoraCrashLog', { accept });
  document.body.classList.add('lmr-full-player-open');
  onTestFinished(() => {
    vi.unstubAllGlobals();
    document.body.classList.remove('lmr-full-player-open');
  });
  await show(verse());
  panel.setShowPinyin(true);
  panel.setShowTranslation(true);
  // The last thing that is looked at.
  document.querySelector<HTMLElement>('.lyric-line[data-index="1"]')!.style.lineHeight = '1';
  await frame();
  panel.updateTime(6);
  // Exactly one fault is expected, the line height spoilt above. The check waits for an idle
  // moment, hence the long timeout.
  await expect.poll(() => faults, { timeout: 3000 }).toEqual(['py-line-height']);
});

test('with pinyin a title that is too long for a line breaks at its dot', async () => {
  const title = '水调歌头·明月几时有';
  // The stored syllables begin with the author, while the row names him after the title; each sign
  // still has to get its own.
  const biaotizhuyin = 'sū shì shuǐ diào gē tóu · míng yuè jǐ shí yǒu';
  await show({ ...long(4), title, biaotizhuyin, srt: sampleSrt([`${title}，苏轼`, ...LINES.slice(0, 3)]) });
  $('full-lyrics-panel').style.width = '320px';
  panel.setShowPinyin(true);
  const signs = [...document.querySelectorAll('.is-heading .py-char')];
  const topOf = (text: string) => signs.find(sign => sign.textContent === text)!.getBoundingClientRect().top;
  // The part after the dot starts lower than the part before it, and its first and last characters
  // share one line.
  expect(topOf('明')).toBeGreaterThan(topOf('头'));
  expect(topOf('明')).toBe(topOf('有'));
});

test.each([
  [1280, 800],
  [844, 390],
])('short prose stands under its title in a window of %i × %i', async (width, height) => {
  await phone.viewport(width, height);
  // The window's size would outlast the test, so it is set back afterwards.
  onTestFinished(() => phone.viewport(390, 844));
  await show(
    sampleWork('学而时习之', { srt: sampleSrt(['学而时习之，佚名', '子曰：“学而时习之，', '不亦说乎？”']) }),
  );
  // The first two hosts on the page are the title and the first row. Ranges measure their words,
  // since the boxes could share a middle while the words do not.
  const [title, first] = Array.from(document.querySelectorAll('.full-lyric-text'), words => {
    const range = document.createRange();
    range.selectNodeContents(words);
    return range.getBoundingClientRect();
  });
  const middle = ({ left, right }: DOMRect) => (left + right) / 2;
  expect(Math.abs(middle(first!) - middle(title!))).toBeLessThan(10);
});
