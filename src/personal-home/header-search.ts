import { isForWord } from '../kernel/is-for-word';
import { probe } from '../kernel/probe';
import { requestJson } from '../kernel/request/request';
import { textOf } from '../kernel/text/ragged';

/** Hot words that take turns in the empty search box. */
interface RotatingSuggestion {
  list: string[];
  timer: number | null;
  /** The word on show. */
  current: string;
  pickRandom(): string;
  applySuggestion(word: string): void;
  startRotation(): void;
  stopRotation(): void;
}

declare global {
  interface Window {
    UserHeaderRotatingSuggestion?: RotatingSuggestion;
  }
}

export const PLACEHOLDER = '搜索作品标题...';
const ROTATION_MS = 15_000;
const MOST_WORDS = 100;

const isSearchOpen = () => document.body.classList.contains('lmr-search-open');

function createSuggestion(input: HTMLInputElement): RotatingSuggestion {
  const isInUse = () => Boolean(input.value.trim()) || document.activeElement === input || isSearchOpen();
  return {
    list: [],
    timer: null,
    current: '',
    pickRandom() {
      return this.list[Math.floor(Math.random() * this.list.length)] ?? '';
    },
    applySuggestion(word) {
      this.current = word;
      if (!isInUse()) input.placeholder = word || PLACEHOLDER;
    },
    startRotation() {
      if (!this.list.length) return;
      this.stopRotation();
      this.applySuggestion(this.pickRandom());
      this.timer = window.setInterval(
        () => isInUse() || this.applySuggestion(this.pickRandom()),
        ROTATION_MS,
      );
    },
    stopRotation() {
      if (this.timer !== null) clearInterval(this.timer);
      this.timer = null;
    },
  };
}

type HotWords = unknown[] | { keywords?: unknown[]; data?: unknown[] };

async function loadHotWords(): Promise<string[]> {
  const answer = await requestJson<HotWords>(`${window.LMR_CONTENT_CONFIG!.apiBase}/api/hot-keywords.php`);
  const words = Array.isArray(answer) ? answer : (answer.keywords ?? answer.data ?? []);
  return words.map(textOf).filter(Boolean).slice(0, MOST_WORDS);
}

export function bindHeaderSearch(): void {
  const input = document.getElementById('search-input') as HTMLInputElement | null;
  const button = document.getElementById('btn-search');
  if (!input) return;
  window.UserHeaderRotatingSuggestion ??= createSuggestion(input);
  const hot = window.UserHeaderRotatingSuggestion;
  let armed = '';

  function submit(): void {
    const typed = input!.value.trim();
    const query = typed || armed || hot.current.trim();
    armed = '';
    const reason = typed ? 'typed' : query ? 'hot' : 'empty';
    probe('home-search.submit', { reason, q: query, fromBtn: 1, key: reason });
    window.switchToSearchPage?.(query);
  }

  // Pressing the button blurs or focuses the box, which may take the word away before the click.
  button?.addEventListener('pointerdown', () => {
    armed = input.value.trim() || hot.current.trim();
  });
  button?.addEventListener('click', event => {
    event.preventDefault();
    event.stopPropagation();
    submit();
  });
  input.addEventListener('keydown', event => {
    if (event.key !== 'Enter' || isForWord(event)) return;
    event.preventDefault();
    submit();
  });
  function enter(): void {
    hot.stopRotation();
    hot.current = '';
    input!.placeholder = PLACEHOLDER;
    probe('home-search.focus', { reason: 'clear-hot', q: input!.value, key: 'focus' });
    if (!isSearchOpen()) window.switchToSearchPage?.('');
  }
  input.addEventListener('focus', enter);
  // The box may have been tapped before the scripts ran. Who has begun to type goes on: the page would empty it.
  if (document.activeElement === input && !input.value) enter();
  input.addEventListener('blur', () => {
    if (!isSearchOpen() && !input.value.trim()) hot.startRotation();
  });

  loadHotWords().then(
    words => {
      if (!words.length) return;
      hot.list = words;
      // Who is in the box sees none of them, and must not search for one. They start when the box rests.
      if (document.activeElement !== input && !isSearchOpen()) hot.startRotation();
    },
    () => {}, // The box keeps its own words.
  );
}
