/*
 * Serves a small player page together with its script and style, which are compiled anew at each
 * request. The page is built from one work of the library: its cues become timed lines, written
 * once for the short and once for the long layout, and its sound gets a signed address. In the
 * browser, host.ts reads the times from `data-start` and `data-end` and lights the lines as the
 * audio plays.
 */
import { html, type Markup } from '../../src/kernel/html';
import { Reply } from '../server/exchange';
import { TYPES } from '../server/file-types';
import type { Server } from '../server/server';
import { compile } from '../shell/routes';

const WORK = 12;
const FONT = '/lumora/fonts/zhuokai.ttf';

/**
 * /dev/page-mode: a page that hosts divine mode itself. `?id=` picks the work, `?probe` logs its start, and
 * `?kind=2` names the keys as the site's second kind of player page does.
 */
export function pageModeRoutes({ on, library, signedUrls }: Server): void {
  on.get(
    'dev/page-mode.js',
    async () => new Reply(await compile('../page-mode/host.ts'), { type: TYPES['.js'] }),
  );
  on.get(
    'dev/page-mode.css',
    async () => new Reply(await compile('../page-mode/host.css'), { type: TYPES['.css'] }),
  );

  on.get('dev/page-mode', exchange => {
    // A missing id, or 0, falls back to `WORK`; an id without a text ends in null.
    const text = library.text(exchange.query.number('id') || WORK);
    if (!text) return null;
    const cues = library.cues(text.id);
    const translations = library.companion(text.id)?.translation ?? [];
    // Times are in seconds. Cues starting at 1200 and 5000 ms, the last ending at 9000, give 0–5
    // and 5–9: the first line is lit from the very beginning.
    const lines = (kind: string): Markup[] =>
      cues.map((cue, at) => {
        // Each stays until the next begins.
        const times = html`data-start="${at ? cue.startMs / 1000 : 0}" data-end="${(cues[at + 1]?.startMs ?? cue.endMs) / 1000}"`;
        // Translations run parallel to the lines of the text, not to the cues. A cue that matches
        // no line gives index -1, hence undefined and no second div.
        const told = translations[text.lines.indexOf(cue.text)];
        return html`<div class="${kind}" ${times}>${cue.text}</div>
          ${told && html`<div class="${kind} translation" ${times}>${told}</div>`}`;
      });
    const isSecond = exchange.query.number('kind') === 2;
    const playKey = (id: string) =>
      html`<button id="${id}" class="play-key"><img src="/lumora/images/play-p.png" alt="播放"></button>`;
    // The order of scripts matters: the settings come before the early script, and page-mode.js
    // closes the body because it looks up its elements as soon as it runs.
    const page = html`<!doctype html>
<html lang="zh-CN" style="--dominant-color: #4f7f8c">
<head>
  <meta charset="utf-8">
  <meta name="viewport" content="width=device-width, initial-scale=1">
  <title>${text.title}</title>
  <link rel="icon" href="/lumora/images/icon.svg">
  <link rel="stylesheet" href="/dev/page-mode.css">
  <script>
    LMR_CONTENT_CONFIG = { contentScriptBase: '/lumora/js/' };
    LMR_CONTENT_FONTS = { zhuokai: '${FONT}', dakai: '${FONT}' };
    localStorage.backgroundMode ??= 'divine';
  </script>
  <script src="/lumora/js/divineModeEarlyInit.js"></script>
</head>
<body>
  <h1 class="title-container">${text.title}</h1>
  <div id="album-art-wrapper"><img id="album-art" src="/lumora/images/default_cover.png" alt=""></div>
  <div id="lyrics-container">${lines('short-lyric-line')}</div>
  <div id="long-lyrics-container" class="long-lyrics-container"><div id="lyric-content">${lines('lyric-line')}</div></div>
  <div class="jiaohu-container">
    <button id="background-mode-toggle"><img src="/lumora/zanfer-assets/images/divine.png" alt="神光模式"></button>
  </div>
  <div class="progress-container"><div class="progress-bar"></div></div>
  <div class="controls">${playKey(isSecond ? 'zfpc-fp-play' : 'play-btn')}</div>
  ${playKey(isSecond ? 'zfpc-fp-mini-play' : 'mini-play-btn')}
  <audio src="${signedUrls.sign({ work_id: text.id }, exchange).url}" loop></audio>
  <script src="/dev/page-mode.js"></script>
</body>
</html>`;
    return new Reply(page.text, { type: TYPES['.html'] });
  });
}
