/** What editors have written about a work: one page for each kind of text. */
import { neededElement } from '../../kernel/element';
import { html, paint, toElement } from '../../kernel/html';
import { createPager } from '../../kernel/pager';
import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { messageOf, sentenceOf } from '../../kernel/request/message-of';
import type { ServerAnswer } from '../../kernel/request/request';
import { retryLine } from '../../kernel/retry-line';
import { wholeNumber } from '../../kernel/text/whole-number';
import type { WorkId } from '../../kernel/work';
import type { AnswerError } from '../../native/native-config';
import type { PageState } from '../full/page-state';
import type { WorkSheet } from './sheet-keys';

/**
 * The keys are the field names in the server's answer, and their order here is the order of the
 * tabs.
 */
const KINDS = { jianjie: '简介', zhushi: '注释', jianxi: '简析', shangxi: '赏析', vtlshuo: 'Vantel说' };

type Materials = ServerAnswer & Partial<Record<keyof typeof KINDS, string>>;

const BACK_KEY = 'study-extras';
const NOTHING = '这篇没有相关资料';

/** How the log calls the kinds. */
const SHORT = { jianjie: 'J', zhushi: 'Z', jianxi: 'Jx', shangxi: 'Sx', vtlshuo: 'Vtl' };

/**
 * Describes an answer to the log by flags and lengths, so the texts themselves stay out of it. A
 * "jianjie" of 120 characters appears as nJ: 120. The flag looks at the trimmed text, the length
 * at the raw one. Without an answer the lengths are 0.
 */
function factsOf(materials: Materials | null): object {
  const given = materials ?? {};
  const texts = Object.entries(SHORT).flatMap(([kind, short]) => {
    const text = given[kind as keyof typeof KINDS] ?? '';
    return [
      [`has${short}`, flag(text.trim())],
      [`n${short}`, text.length],
    ];
  });
  const keys = Object.keys(given);
  return {
    ...Object.fromEntries(texts),
    nest: flag(keys.includes('data')),
    suc: flag(given.success === true),
    keyN: keys.length,
  };
}

export function createStudyExtras({ panel }: PageState): WorkSheet {
  const page = neededElement('study-extras-overlay');
  const tabs = neededElement('study-extras-tabs');
  const pager = neededElement('study-extras-pager');
  const track = neededElement('study-extras-track');
  const note = neededElement('study-extras-empty');
  const pages = createPager({ tabs, pager, track });
  // Each load asks its own current() before it paints, so an answer to an earlier load can't
  // overwrite a newer one. Hiding the page drops the load under way.
  const newest = createLatest();
  let workId: WorkId = 0;

  // The facts are spread after the defaults and so replace them: a load that found three texts
  // overrides `tabs: 0` with 3. Visibility and the z-indexes of page and player are measured at
  // the moment of the call.
  function report(reason: string, facts: object): void {
    const [z, playerZ] = [page, panel].map(layer => wholeNumber(getComputedStyle(layer).zIndex));
    const nativeUi = flag(document.documentElement.classList.contains('lmr-native-player-ui'));
    const shown = { vis: flag(!page.hidden), sheetKind: page.hidden ? '' : 'extras', z, playerZ, nativeUi };
    probe('study.extras', { reason, tabs: 0, empty: 0, workId, ...shown, ...facts, key: `js-${workId}` });
  }

  /** Takes the pages' place. */
  function say(line: string | HTMLElement): void {
    // The note and the pages exclude each other; show() turns these same three parts the other way
    // round.
    for (const part of [tabs, pager]) part.hidden = true;
    note.hidden = false;
    note.replaceChildren(
      line instanceof HTMLElement ? line : toElement(html`<p class="lmr-empty">${line}</p>`),
    );
  }

  function show(materials: Materials): void {
    const texts = Object.entries(KINDS).flatMap(([kind, label]) => {
      // A text of nothing but white space counts as missing and gets no tab. Tabs and pages are
      // painted from this one list, so their kinds and order agree.
      const text = materials[kind as keyof typeof KINDS]?.trim();
      return text ? [{ kind, label, text }] : [];
    });
    const facts = { tabs: texts.length, empty: flag(!texts.length), ...factsOf(materials) };
    report(texts.length ? 'ok' : 'empty', facts);
    // Reported first, then told: an answer that succeeds without any text is no failure and gets
    // no retry line.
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
    // Comes after both paints, as the pager can turn to the first page only once it exists.
    pages.show(0);
  }

  async function load(): Promise<void> {
    const current = newest.begin();
    say('加载中…');
    // Declared outside the try, so that the catch can still report what a refused answer
    // contained.
    let materials: Materials | null = null;
    try {
      const path = `api/work-extras.php?id=${encodeURIComponent(workId)}`;
      materials = await window.LumoraNativeApp!.fetchJson<Materials>(path);
      // A refusal by the server takes the same way as a broken connection: it is thrown and
      // handled in the catch, under the server's message or "http".
      if (materials?.success !== true) throw new Error(materials?.message || 'http');
      if (current()) show(materials);
    } catch (error) {
      const { httpStatus, nBody, head } = error as Partial<AnswerError>;
      const reason = messageOf(error) || 'fetch';
      // The failure is logged even if the user has moved on; only the line on the page depends on
      // current().
      report(reason, { empty: 1, httpStatus, nBody, head, ...factsOf(materials) });
      // The retry runs load() itself, which begins a new request and takes workId as it is by
      // then.
      if (current()) say(retryLine(sentenceOf(error, '加载失败'), load));
    }
  }

  neededElement('study-extras-close').addEventListener('click', () => window.LmrLayers!.close(BACK_KEY));

  return {
    open(work) {
      // No work, or one without an id, becomes 0. Then no request is sent and the page says that
      // there is nothing.
      workId = work?.id || 0;
      const gate = window.LumoraNativeApp!.isNativePlayerUiOpen() ? 'native' : 'web';
      // One report goes out before the page is opened and one after it, so the log can compare
      // visibility and z-index on both sides of the opening.
      report('click', { via: 'click', gate });
      window.LmrLayers!.open({ key: BACK_KEY, kind: 'page', element: page, hide: newest.drop });
      report('overlay', { via: 'overlay', gate: 'extras', empty: flag(!workId) });
      if (workId) void load();
      else say(NOTHING);
    },
  };
}
