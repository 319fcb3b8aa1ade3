/** What editors have written about a work: one page for each kind of text. */
import { neededElement } from '../../kernel/element';
import { html, paint, toElement } from '../../kernel/html';
import { createLatest } from '../../kernel/latest';
import { messageOf, sentenceOf } from '../../kernel/message-of';
import { probe } from '../../kernel/probe';
import type { ServerAnswer } from '../../kernel/request';
import type { WorkId } from '../../kernel/work';
import type { AnswerError } from '../../native/native-config';
import { heldId } from '../full/page-gates';
import type { PageState } from '../full/page-state';
import { createPager } from '../mini/pager';
import { openOverNative } from './page-sheet';
import { retryLine } from './retry-line';

const KINDS = { jianjie: '简介', zhushi: '注释', jianxi: '简析', shangxi: '赏析', vtlshuo: 'Vantel说' };

type Materials = ServerAnswer & Partial<Record<keyof typeof KINDS, string>>;

const BACK_KEY = 'study-extras';
const NOTHING = '这篇没有相关资料';

/** The answer opens the page for the work that plays. */
export function createStudyExtras({ core }: PageState): () => void {
  const page = neededElement('study-extras-overlay');
  const tabs = neededElement('study-extras-tabs');
  const pager = neededElement('study-extras-pager');
  const track = neededElement('study-extras-track');
  const note = neededElement('study-extras-empty');
  const pages = createPager({ tabs, pager, track });
  const newest = createLatest();

  /** Takes the pages' place. */
  function say(line: string | HTMLElement): void {
    for (const part of [tabs, pager]) part.hidden = true;
    note.hidden = false;
    note.replaceChildren(
      line instanceof HTMLElement ? line : toElement(html`<p class="lmr-empty">${line}</p>`),
    );
  }

  function show(materials: Materials): void {
    const texts = Object.entries(KINDS).flatMap(([kind, label]) => {
      const text = materials[kind as keyof typeof KINDS]?.trim();
      return text ? [{ kind, label, text }] : [];
    });
    if (!texts.length) return say(NOTHING);
    for (const part of [tabs, pager]) part.hidden = false;
    note.hidden = true;
    paint(
      tabs,
      html`${texts.map(
        ({ kind, label }) =>
          html`<button class="mini-queue-tab" type="button" role="tab" data-extras-tab="${kind}">${label}</button>`,
      )}`,
    );
    paint(
      track,
      html`${texts.map(
        ({ kind, text }) =>
          html`<div class="mini-queue-page" data-extras-page="${kind}"><p class="study-extras-body">${text}</p></div>`,
      )}`,
    );
    pages.show(0);
  }

  async function load(workId: WorkId): Promise<void> {
    const current = newest.begin();
    say('加载中…');
    try {
      const path = `api/work-extras.php?id=${encodeURIComponent(workId)}`;
      const materials = await window.LumoraNativeApp!.fetchJson<Materials>(path);
      if (materials?.success !== true) throw new Error(materials?.message);
      if (current()) show(materials);
    } catch (error) {
      const { httpStatus, nBody, head } = error as Partial<AnswerError>;
      const reason = messageOf(error) || 'fetch';
      probe('study.extras', { empty: 1, reason, workId, httpStatus, nBody, head, key: `js-${workId}` });
      if (current()) say(retryLine(sentenceOf(error, '加载失败'), () => void load(workId)));
    }
  }

  function hide(): void {
    newest.drop();
    page.hidden = true;
    window.LumoraNativeApp?.scheduleReleaseNativePlayerSheet?.();
  }

  function open(): void {
    const workId = heldId(core);
    page.hidden = false;
    window.LmrOverlayStack!.push(BACK_KEY, hide);
    if (workId) void load(workId);
    else say(NOTHING);
  }

  neededElement('study-extras-close').addEventListener('click', () => {
    if (!window.LmrOverlayStack!.closeUntil(BACK_KEY)) hide();
  });

  return () => openOverNative('extras', open);
}
