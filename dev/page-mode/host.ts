/** The least that a page of the site does to host divine mode: it plays, marks its line and has two layouts. */
import { installLyricInitProbe } from '../../src/divine-mode/page-mode/lyric-init-probe';
import { showAskedBackground } from './backgrounds';

const { body } = document;
const audio = document.querySelector('audio')!;
const landscape = matchMedia('(orientation: landscape)');
let wantsLong = false;

function onTap(selector: string, run: () => void): void {
  for (const element of document.querySelectorAll(selector)) element.addEventListener('click', run);
}

/**
 * Turning the device wins over tapping: landscape is long whatever `wantsLong` says, yet the wish
 * is kept and counts again in portrait. With `wantsLong` true, portrait sets `portrait-long-mode`,
 * and landscape sets `landscape-lyric-mode` instead.
 */
function layOut(): void {
  window.isLongMode = wantsLong || landscape.matches;
  body.classList.toggle('long-mode', window.isLongMode);
  body.classList.toggle('portrait-long-mode', wantsLong && !landscape.matches);
  body.classList.toggle('landscape-lyric-mode', landscape.matches);
}

function paintPlayKeys(): void {
  for (const picture of document.querySelectorAll<HTMLImageElement>('.play-key > img')) {
    picture.src = `/lumora/images/${audio.paused ? 'play' : 'pause'}-p.png`;
    picture.alt = audio.paused ? '播放' : '暂停';
  }
}

window.detectedPoetryForm = true;
window.audioManager = Object.assign(new EventTarget(), { audio });
window.applyLyricDisplayMode = () => window.updateCurrentLyrics!(audio.currentTime);
window.updateCurrentLyrics = time => {
  for (const line of document.querySelectorAll<HTMLElement>('[data-start]')) {
    // The end is excluded, because the server gives a line the start of the next as its end. With
    // 0–5 and 5–9, second 5 lights only the later line.
    const sounds = Number(line.dataset['start']) <= time && time < Number(line.dataset['end']);
    line.classList.toggle(line.matches('.translation') ? 'active-translation' : 'active', sounds);
  }
};

audio.addEventListener('timeupdate', () => {
  window.updateCurrentLyrics!(audio.currentTime);
  document.querySelector<HTMLElement>('.progress-bar')!.style.width =
    `${(100 * audio.currentTime) / audio.duration}%`;
});
// Keys are painted from the events and not from the tap, so they stay right whatever starts or
// stops the sound.
for (const type of ['play', 'pause']) audio.addEventListener(type, paintPlayKeys);
landscape.addEventListener('change', layOut);
onTap('.play-key', () => void (audio.paused ? audio.play() : audio.pause()));
onTap('#album-art-wrapper, #lyrics-container, #long-lyrics-container', () => {
  wantsLong = !wantsLong;
  layOut();
});
onTap('#background-mode-toggle', () => {
  if (body.dataset['backgroundMode'] !== 'divine') return window.DivineModeManager!.activate!();
  window.DivineModeManager!.deactivate!();
  // Remembered for the next load, where the page's inline script sets `divine` only if nothing is
  // stored.
  localStorage['backgroundMode'] = 'color';
  body.style.removeProperty('background-color');
});

if (new URLSearchParams(location.search).has('probe')) installLyricInitProbe();
// Neither a tap nor a turn has happened yet, so the first state is set by hand.
layOut();
window.applyLyricDisplayMode();
void showAskedBackground();
