/*
 * Checks on a real DOM that lines are split into single characters, restored, and faded near their
 * end. Each test paints one active line ending at 12.5 seconds and drives it through the mounted
 * manager, then reads the result back from the page by class name. The fading test also needs an
 * audio element as its clock and fake timers for the staggered start.
 */
import { expect, test, vi } from 'vitest';
import { html, type Markup, paint } from '../kernel/html';
import { phrasedPinyin } from '../player-shell/lyrics-panel/pinyin-markup';
import { mountDivine } from './divine-fixture';

function lineOf(words: Markup) {
  paint(
    document.body,
    html`<div id="full-lyrics-body"><div class="lyric-line active" data-end="12.5">${words}</div></div>`,
  );
  return { manager: mountDivine(), line: document.querySelector('.lyric-line')! };
}

const texts = (selector: string) => [...document.querySelectorAll(selector)].map(found => found.textContent);

// The first case holds a character outside the basic plane, which must stay one sign, and an
// ideographic space, which is dropped while the plain space is kept.
test.each([
  [
    'plain words',
    html`<div class="full-lyric-text">𠀀月，a b　好</div>`,
    ['𠀀', '月', '，', 'a', ' ', 'b', '好'],
  ],
  ['pinyin', phrasedPinyin('明月，有', ['míng', 'yuè', 'yǒu']), ['míng明', 'yuè月', '，', 'yǒu有']],
  [
    'rows',
    html`<div class="punctuation-line-break-container"><div>明，</div><div>月</div></div>`,
    ['明', '，', '月'],
  ],
])('%s: split once however often they are wrapped, and put back as they were', (_, words, signs) => {
  const { manager, line } = lineOf(words);
  manager.wrapSingleLine(line);
  manager.wrapSingleLine(line);
  expect(texts('.divine-char')).toEqual(signs);
  // A comma clings to the sign before it, so no unbroken group may start with one.
  expect(texts('.divine-unbroken').filter(group => group!.startsWith('，'))).toEqual([]);
  manager.cleanupDivineChars(line);
  expect(line.innerHTML).toBe(words.text);
});

test('a line that its page has written anew keeps the new words', () => {
  const { manager, line } = lineOf(html`明月`);
  manager.wrapSingleLine(line);
  line.textContent = '青天';
  manager.wrapSingleLine(line);
  expect(texts('.divine-char')).toEqual(['青', '天']);
});

test('characters fade one by one from a second before the end, and come back for a pause or a step back', () => {
  const { manager, line } = lineOf(html`明月几`);
  const audio = document.body.appendChild(new Audio());
  const fadedAt = (second: number, afterMs = 100, paused = false) => {
    // `paused` changes between calls and must be configurable; `duration` is redefined with the
    // same value, which is allowed.
    audio.currentTime = second;
    Object.defineProperties(audio, {
      paused: { value: paused, configurable: true },
      duration: { value: 12.5 },
    });
    manager.checkAndTriggerEarlyFadeOut();
    vi.advanceTimersByTime(afterMs);
    return texts('.char-fade-out').join('');
  };
  vi.useFakeTimers();
  manager.wrapSingleLine(line);
  // The calls build on one another. Nothing is due at 11.4; at 11.5 the timers at 0 and 20 ms
  // fire; 20 ms more bring the third.
  expect([fadedAt(11.4), fadedAt(11.5, 20), fadedAt(11.7, 20)]).toEqual(['', '明月', '明月几']);
  // Going back to 3 wraps the line anew, 12 fades it again, and the pause at 12 restores it.
  expect([fadedAt(3), fadedAt(12), fadedAt(12, 100, true)]).toEqual(['', '明月几', '']);
  // The end of the work is no pause.
  expect([fadedAt(12.1), fadedAt(12.5, 100, true)]).toEqual(['明月几', '明月几']);
  vi.useRealTimers();
});
