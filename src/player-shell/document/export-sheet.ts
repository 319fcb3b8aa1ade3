/** The text of a work as a document to print: what stands in it, and how it is set. */

import { html, type Markup, paint, toElement } from '../../kernel/html';
import { probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import type { ServerAnswer } from '../../kernel/request/request';
import { fileNameOf } from '../../kernel/text/file-name';
import { hasText, sameWork, type WorkTrack } from '../../kernel/work';
import { hasField } from '../lyrics-panel/lyric-text';
import { buildBlocks, type Extras, type Part, SECTIONS, type Section } from './blocks';
import { reportFields, reportOpen, reportPages } from './document-probes';
import { createFoot } from './export-button';
import { type DocFont, FONTS, loadFont, settleFonts, shareOnItsWay, watchFonts } from './fonts';
import { paginate } from './pages';
import { createPreview } from './preview';

const BACK_KEY = 'player-doc-export';

function buildSheet(): HTMLElement {
  return toElement(html`
    <section id="lmr-doc-export" class="lmr-doc-export" role="dialog" aria-label="下载文档">
      <header class="lmr-head">
        <h2 class="lmr-head__title">下载文档</h2>
        <button class="lmr-close" type="button" aria-label="关闭">×</button>
      </header>
      <div class="lmr-chips lmr-doc-parts"></div>
      <div class="lmr-chips lmr-doc-fonts"></div>
      <div class="lmr-doc-export__scroll"></div>
      <footer class="lmr-doc-export__foot"></footer>
    </section>`);
}

const chip = (key: string, label: string, isOn: boolean) =>
  html`<button class="lmr-chip${isOn && ' is-active'}" type="button" data-key="${key}" aria-pressed="${String(isOn)}">${label}</button>`;

/**
 * While the font is on its way the chip carries no data-key, so a tap on it chooses nothing.
 */
function fontChip(font: DocFont, isOn: boolean): Markup {
  const share = shareOnItsWay(font);
  const { label } = FONTS[font];
  if (share === undefined) return chip(font, label, isOn);
  return html`<button class="lmr-chip lmr-doc-coming" type="button" style="--share: ${share}" aria-disabled="true">${label}（加载中）</button>`;
}

/** The chip that has the focus keeps it. */
function paintChips(row: HTMLElement, chips: Markup[]): void {
  // Painting may replace the buttons, so the place in the row is noted first. With the focus
  // elsewhere it is -1, which finds no child, and nothing is focused.
  const focused = [...row.children].indexOf(document.activeElement!);
  paint(row, html`${chips}`);
  (row.children[focused] as HTMLElement | undefined)?.focus({ preventScroll: true });
}

/**
 * A tap between the chips finds no data-key and gives undefined, which the listeners ignore.
 */
const chosen = ({ target }: Event) => (target as Element).closest<HTMLElement>('[data-key]')?.dataset['key'];

/** The answer gives the texts beside the work's own, or null. */
async function askExtras({ id }: WorkTrack): Promise<Extras | null> {
  const path = `api/get-doc-export.php?id=${encodeURIComponent(id)}`;
  const answer = await window.LumoraNativeApp!.fetchJson<ServerAnswer & Extras>(path).catch(() => null);
  // A failed request and an answer without success: true both end as null, so the caller has one
  // case to handle.
  return answer?.success === true ? answer : null;
}

/**
 * Sets up one sheet whose state lives in this closure: the work, the extras, the parts that are on
 * and the font. Every change ends in layOut, which makes all pages anew. The first pages come from
 * what the given work holds, and the server's texts and the fonts follow without holding up the
 * opening.
 */
export function openDocument(given: WorkTrack): void {
  if (window.LmrLayers!.isOpen(BACK_KEY)) return;
  const sheet = buildSheet();
  const part = (name: string) => sheet.querySelector<HTMLElement>(`.lmr-doc-${name}`)!;
  const [parts, fonts] = [part('parts'), part('fonts')];
  const showPages = createPreview(part('export__scroll'));
  const takePages = createFoot(part('export__foot'), `${fileNameOf(given, '文档')}-Lumora.pdf`);
  const core = window.LmrPlayerCore!.getCore();
  // Pinyin is on even when the work has none; layOut filters it, so it appears by itself once a
  // track with pinyin arrives.
  const on = new Set<Part>(['zhuyin']);
  let track = given;
  // The work's own translation can be offered before the server answers, and stays if it never
  // does.
  let extras: Extras = { yiwen: track.yiwen };
  let font: DocFont = 'song';
  /** A font may come long after something else was chosen. */
  const newestFont = createLatest();

  function paintParts(): void {
    const sections = Object.entries(SECTIONS) as [Section, string][];
    const offered: [Part, string][] = sections.filter(([section]) => hasField(extras[section]));
    if (hasField(track.zhuyintxt)) offered.unshift(['zhuyin', '注音']);
    paintChips(
      parts,
      offered.map(([key, label]) => chip(key, label, on.has(key))),
    );
  }

  function paintFonts(): void {
    const names = Object.keys(FONTS) as DocFont[];
    paintChips(
      fonts,
      names.map(name => fontChip(name, name === font)),
    );
  }

  function layOut(): void {
    // A choice that has no chip could not be taken back.
    const printed = new Set([...on].filter(key => key !== 'zhuyin' || hasField(track.zhuyintxt)));
    // The order matters: the preview takes the new pages before they are measured for the log, and
    // takePages ends any file still being made from the old ones.
    const papers = paginate(buildBlocks(track, extras, printed), font);
    showPages(papers);
    takePages(papers);
    void reportPages(papers, {
      font,
      zhuyin: printed.has('zhuyin'),
      yinduiyi: extras.yinduiyi ?? track.yinduiyi,
    });
  }

  async function setFont(name: DocFont): Promise<void> {
    // Taken before the wait, so a later choice of font, or a press in the foot, makes this one
    // void.
    const isWanted = newestFont.begin();
    const isLoaded = await loadFont(name);
    if (!isWanted() || !sheet.isConnected) return;
    // The font changes only after loading, so a failure leaves the pages and the marked chip as
    // they were.
    if (!isLoaded) return window.LumoraNativeApp!.overlayToast('字体未就绪');
    font = name;
    paintFonts();
    layOut();
  }

  /** Lists name works without their words, which the player then fetches. */
  function takeWords(playing: WorkTrack | null): void {
    // Another work, or this one still without words, leaves the listener in place for the next
    // track.
    if (!playing || !sameWork(playing, given) || !hasText(playing)) return;
    core.off('trackchange', takeWords);
    track = playing;
    // A translation that the server has already brought is not overwritten.
    if (!hasField(extras.yiwen)) extras.yiwen = track.yiwen;
    paintParts();
    layOut();
  }

  async function findExtras(): Promise<void> {
    const found = await askExtras(given);
    if (!found || !sheet.isConnected) return;
    // Remembered before the extras are replaced, to tell below whether the printed translation
    // changes.
    const { yiwen } = extras;
    // An empty translation from the server doesn't wipe out the work's own. It is read from track,
    // not given, since the words may have arrived during the request.
    extras = { ...found, yiwen: hasField(found.yiwen) ? found.yiwen : track.yiwen };
    paintParts();
    reportFields(track, extras);
    // Nothing else of it can stand in the document yet, and new pages end the file that is being made.
    if (on.has('yiwen') && extras.yiwen !== yiwen) layOut();
  }

  function hide(): void {
    // The words may never have come, and the listener would then outlive the sheet.
    core.off('trackchange', takeWords);
    sheet.remove();
    probe('player-doc.open', { reason: 'hide', key: 'doc-hide' });
  }

  parts.addEventListener('click', event => {
    const key = chosen(event) as Part | undefined;
    if (!key) return;
    // delete gives false when the part was not on, and only then is it added: one tap switches on,
    // the next off.
    if (!on.delete(key)) on.add(key);
    paintParts();
    layOut();
  });
  fonts.addEventListener('click', event => {
    const key = chosen(event) as DocFont | undefined;
    if (key) void setFont(key);
  });
  // Whoever makes the file wants the pages that are to be seen.
  part('export__foot').addEventListener('click', newestFont.drop);
  sheet.querySelector('.lmr-close')!.addEventListener('click', () => window.LmrLayers!.close(BACK_KEY));

  document.body.append(sheet);
  // The sheet is in the page before any layout, since loaded texts and fonts are dropped when it
  // isn't connected.
  window.LmrLayers!.open({ key: BACK_KEY, kind: 'page', element: sheet, hide });
  if (!hasText(given)) core.on('trackchange', takeWords);
  // There is room for one listener, so a newly opened sheet takes the place of the last. It is set
  // before settleFonts starts loading, so progress shows from the beginning.
  watchFonts(paintFonts);
  paintParts();
  paintFonts();
  layOut();
  void findExtras();
  void settleFonts();
  void reportOpen(sheet, given);
}
