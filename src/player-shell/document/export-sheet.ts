/** The text of a work as a document to print: what stands in it, how it is set, and the file. */
import { html, toElement } from '../../kernel/html';
import { createLatest } from '../../kernel/latest';
import { messageOf } from '../../kernel/message-of';
import { isNativeApp } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import type { ServerAnswer } from '../../kernel/request';
import { saveBlob } from '../../kernel/save-blob';
import type { WorkTrack } from '../../kernel/work';
import { hasField } from '../lyrics-panel/lyric-text';
import { buildBlocks, type Extras, type Part, SECTIONS } from './blocks';
import { openCloseView } from './close-view';
import { paginate } from './pages';
import { type DocFont, FONTS, PAPER_HEIGHT, PAPER_WIDTH } from './paper';
import { toPdf } from './pdf';

const BACK_KEY = 'player-doc-export';

const say = (text: string) => window.LumoraNativeApp!.overlayToast(text);

const fileName = ({ full_title, title }: WorkTrack) =>
  `${(full_title || title || '').replace(/[\\/:*?"<>|]/g, '').trim() || '文档'}-Lumora.pdf`;

async function toBase64(blob: Blob): Promise<string> {
  const reader = new FileReader();
  const read = new Promise(resolve => reader.addEventListener('loadend', resolve));
  reader.readAsDataURL(blob);
  await read;
  return String(reader.result).split(',')[1] ?? '';
}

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

const chosen = ({ target }: Event) => (target as Element).closest<HTMLElement>('[data-key]')?.dataset['key'];

export function openDocument(track: WorkTrack): void {
  const sheet = buildSheet();
  const [parts, fonts, scroller, foot] = ['parts', 'fonts', 'export__scroll', 'export__foot'].map(
    name => sheet.querySelector<HTMLElement>(`.lmr-doc-${name}`)!,
  ) as [HTMLElement, HTMLElement, HTMLElement, HTMLElement];
  const on = new Set<Part>(hasField(track.zhuyintxt) ? ['zhuyin'] : []);
  /** Each change makes what was begun before out of date. */
  const newest = createLatest();
  let extras: Extras = {};
  let font: DocFont = 'song';
  let papers: HTMLElement[] = [];

  function paintChips(): void {
    const offered = Object.entries(SECTIONS).filter(([section]) => hasField(extras[section as keyof Extras]));
    const choices = [...(hasField(track.zhuyintxt) ? [['zhuyin', '注音']] : []), ...offered];
    parts.replaceChildren(
      ...choices.map(([key, label]) => toElement(chip(key!, label!, on.has(key as Part)))),
    );
    fonts.replaceChildren(
      ...Object.entries(FONTS).map(([key, { label }]) => toElement(chip(key, label, key === font))),
    );
  }

  function paintFoot(label: string, run?: () => void): void {
    const button = toElement<HTMLButtonElement>(
      html`<button class="btn-primary" type="button">${label}</button>`,
    );
    button.disabled = !run;
    if (run) button.addEventListener('click', run);
    foot.replaceChildren(button);
  }

  async function layOut(): Promise<void> {
    const current = newest.begin();
    paintChips();
    await document.fonts.load(`48px ${FONTS[font].family}`, '的').catch(() => {});
    const pages = await paginate(buildBlocks(track, extras, on), font);
    if (!current()) return;
    papers = pages;
    scroller.replaceChildren(
      ...papers.map(paper => {
        const slot = toElement(html`<button class="lmr-doc-page" type="button" aria-label="放大"></button>`);
        slot.append(paper);
        return slot;
      }),
    );
    if (!papers.length) scroller.append(toElement(html`<p class="lmr-empty">暂无正文</p>`));
    fitPages();
    paintFoot('生成文档', papers.length ? () => void generate() : undefined);
  }

  function fitPages(): void {
    const width = scroller.firstElementChild?.clientWidth || PAPER_WIDTH;
    scroller.style.setProperty('--scale', String(width / PAPER_WIDTH));
    scroller.style.setProperty('--height', `${(PAPER_HEIGHT * width) / PAPER_WIDTH}px`);
  }

  async function generate(): Promise<void> {
    const current = newest.begin();
    const tell = (number: number) => {
      if (current()) paintFoot(`生成中 ${number}/${papers.length}…`);
      return current();
    };
    try {
      const pdf = await toPdf(papers, tell);
      if (!pdf || !current()) return;
      if (isNativeApp()) return offer(pdf);
      saveBlob(pdf, fileName(track));
    } catch (error) {
      say('生成失败');
      probe('player-doc.pdf', { reason: 'canvas', err: messageOf(error).slice(0, 80), key: 'doc-pdf' });
    }
    if (current()) paintFoot('生成文档', () => void generate());
  }

  /** The phone's own folders, or WeChat. */
  function offer(pdf: Blob): void {
    const app = window.LumoraNativeApp!;
    const save = toElement(html`<button class="btn-ghost" type="button">保存到本地</button>`);
    const share = toElement(html`<button class="btn-primary" type="button">分享到微信</button>`);
    save.addEventListener('click', async () => {
      if (await app.savePdf(fileName(track), await toBase64(pdf))) say('已保存');
    });
    share.addEventListener(
      'click',
      async () => void app.sharePdfToWeChat(fileName(track), await toBase64(pdf)),
    );
    foot.replaceChildren(save, share);
  }

  async function findExtras(): Promise<void> {
    const path = `api/get-doc-export.php?id=${encodeURIComponent(track.id)}`;
    const answer = await window.LumoraNativeApp!.fetchJson<ServerAnswer & Extras>(path).catch(() => null);
    if (answer?.success !== true || !sheet.isConnected) return;
    extras = { ...answer, yiwen: hasField(answer.yiwen) ? answer.yiwen : track.yiwen };
    paintChips();
  }

  function close(): void {
    newest.drop();
    window.removeEventListener('resize', fitPages);
    sheet.remove();
    window.LumoraNativeApp!.scheduleReleaseNativePlayerSheet?.();
  }

  parts.addEventListener('click', event => {
    const part = chosen(event) as Part | undefined;
    if (!part) return;
    if (!on.delete(part)) on.add(part);
    void layOut();
  });
  fonts.addEventListener('click', event => {
    font = (chosen(event) as DocFont | undefined) ?? font;
    void layOut();
  });
  scroller.addEventListener('click', ({ target }) => {
    const paper = (target as Element).closest('.lmr-doc-page')?.firstElementChild;
    if (paper) openCloseView(sheet, paper as HTMLElement);
  });
  sheet
    .querySelector('.lmr-close')!
    .addEventListener('click', () => window.LmrOverlayStack!.closeUntil(BACK_KEY));
  window.addEventListener('resize', fitPages);

  document.body.append(sheet);
  window.LmrOverlayStack!.push(BACK_KEY, close);
  void layOut();
  void findExtras();
}
