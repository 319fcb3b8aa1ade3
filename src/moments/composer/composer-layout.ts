/** How much room the composer takes: one line, three with a title, or all that the keyboard leaves. */
import { neededElement } from '../../kernel/element';
import { flag, probe } from '../../kernel/probe';

/**
 * setComposerMax opens and closes its layer under this one key, so both calls have to use the same
 * value.
 */
const KEY = 'moment-composer';
const EXPANDS_FROM_LINES = 4;
/**
 * A subset of TOOLS. These buttons also get the default action of their pointerdown cancelled,
 * while the picker, the send button and the search results only pin the layout.
 */
const KEEPS_FOCUS = '#trackBtn, #emojiBtn, #imageBtn, #publishExpandBtn';
const TOOLS = `${KEEPS_FOCUS}, #emojiPicker, #sendBtn, #trackSearchDropdown`;

/**
 * Measures wrapped lines, which the text alone can't tell. The twin has no height or padding of
 * its own, so its scrollHeight is that of the text: 84px at a line height of 21px gives 4. A line
 * height of "normal" parses to NaN and falls back to 21. The twin goes in beside the field to get
 * the same styles and width, and leaves before the browser can paint.
 */
function linesOf(field: HTMLTextAreaElement): number {
  const twin = field.cloneNode() as HTMLTextAreaElement;
  twin.style.cssText = 'position:absolute;height:0;min-height:0;padding-block:0;visibility:hidden';
  field.after(twin);
  const lines = Math.round(twin.scrollHeight / (Number.parseFloat(getComputedStyle(twin).lineHeight) || 21));
  twin.remove();
  return Math.max(1, lines);
}

export function bindComposerLayout(field: HTMLTextAreaElement, title: HTMLInputElement) {
  const card = field.closest<HTMLElement>('.publish-section')!;
  // Taken once at binding, because the card's parent is the body while it is expanded.
  const home = card.parentElement!;
  const expand = neededElement('publishExpandBtn');
  const root = document.documentElement;
  let reported = '';
  let settlesOnLift = false;

  const isMax = () => card.classList.contains('is-max');
  const report = (reason: string, fields: object) =>
    probe('moment.publish.expand', { reason, key: reason, ...fields });

  function paintExpandBtn(): void {
    const lines = linesOf(field);
    const key = `${isMax() ? 'max' : 'n'}-${lines}`;
    expand.setAttribute('aria-label', isMax() ? '收缩' : '展开');
    // The key outlives a shrinking text: going from 4 lines to 3 and back to 4 finds "n-4" still
    // reported and sends nothing.
    if (!expand.classList.toggle('is-on', isMax() || lines >= EXPANDS_FROM_LINES) || key === reported) return;
    reported = key;
    report(isMax() ? 'max' : 'offer', { lines, key });
  }

  /** A tap on a tool takes the focus for a moment; the layout must not jump under the finger. */
  function settle(via: string): void {
    const isPinned = root.classList.contains('lmr-moment-tool-pin');
    const isWriting = isPinned || field.matches(':focus') || title.matches(':focus');
    // Blank text counts as empty here, but the row stays as long as either field is in use.
    title.hidden = !(isWriting || field.value.trim() || title.value.trim());
    document.body.classList.toggle('lmr-moment-compose-focus', isWriting);
    // Only grows the field. Going back to one row is left to rest(), so an empty field doesn't
    // shrink on a mere blur.
    if (isWriting || field.value) field.rows = 3;
    paintExpandBtn();
    const reason = title.hidden ? 'off' : 'on';
    const lengths = { titleH: flag(!title.hidden), bodyN: field.value.length, titleN: title.value.length };
    probe('moment.publish.title-row', {
      reason,
      key: reason,
      via: via === 'blur' && isPinned ? 'tool' : via,
      ...lengths,
    });
  }

  function layoutMaxComposer(): void {
    if (!isMax()) return;
    const inner = innerHeight;
    const top = Math.round(visualViewport?.offsetTop ?? 0);
    const vvH = Math.round(visualViewport?.height || inner);
    const ime = Math.round(window.LmrStatusBar?.imePx() ?? 0);
    // The keyboard may show as a smaller visual viewport or only through imePx, so the larger
    // value wins. With inner 800, vvH 500, top 0 and ime 280, lift is 300 and h is 500.
    const lift = Math.max(0, inner - vvH - top, ime);
    const h = Math.max(0, inner - lift - top);
    Object.assign(card.style, { top: `${top}px`, height: `${h}px` });
    const level = (selector: string) => getComputedStyle(document.querySelector(selector) ?? root).zIndex;
    const barBottom = Math.round(document.getElementById('lmr-header')?.getBoundingClientRect().bottom ?? 0);
    const page = { barBottom, coverBar: 1, parent: 'BODY', topZ: level('.topbar'), mainZ: level('.main') };
    const band = { visTop: top, visBottom: inner - lift, inner, vvH, ime, lift, top, h };
    report('band', { ...page, ...band, key: `band-${top}-${h}-${ime}` });
  }

  function setComposerMax(on: boolean): void {
    // Also ends the loop when closing the layer calls hide: the class is already gone by then, so
    // the nested call returns here.
    if (on === isMax()) return;
    card.classList.toggle('is-max', on);
    document.body.classList.toggle('lmr-moment-composer-max', on);
    // Drops the top and height that layoutMaxComposer set, which would otherwise stay on the card
    // in its normal place.
    card.removeAttribute('style');
    if (on) {
      document.body.append(card);
      window.LmrLayers!.open({
        key: KEY,
        kind: 'step',
        element: card,
        ofAccount: true,
        hide: () => setComposerMax(false),
      });
    } else {
      home.prepend(card);
      window.LmrLayers!.close(KEY);
    }
    layoutMaxComposer();
    report(on ? 'open' : 'close', on ? { parent: 'BODY' } : {});
    settle('blur');
  }

  // The pin has to go first, since settle counts a pinned tool as writing. The single row comes
  // last, because a settle on the way may still set three, and text that remains keeps its rows.
  function rest(): void {
    root.classList.remove('lmr-moment-tool-pin');
    setComposerMax(false);
    field.blur();
    title.blur();
    settle('blur');
    if (!field.value) field.rows = 1;
  }

  for (const [via, input] of Object.entries({ body: field, title })) {
    for (const event of ['focus', 'input']) input.addEventListener(event, () => settle(via));
    // During blur the next element has no focus yet. A task later it has, so moving from the text
    // to the title still counts as writing.
    input.addEventListener('blur', () => setTimeout(settle, 0, 'blur'));
  }
  document.addEventListener(
    'pointerdown',
    event => {
      const target = event.target as Element;
      const wasPinned = root.classList.contains('lmr-moment-tool-pin');
      const isPinned = root.classList.toggle('lmr-moment-tool-pin', target.closest(TOOLS) !== null);
      if (target.closest(KEEPS_FOCUS)) event.preventDefault();
      // Without a field in focus no blur follows that would bring the bottom bar back.
      if (wasPinned && !isPinned) settlesOnLift = true;
    },
    true,
  );
  // A touch that becomes a scroll is cancelled, not lifted.
  for (const event of ['pointerup', 'pointercancel']) {
    addEventListener(event, () => {
      if (settlesOnLift) setTimeout(settle, 0, 'blur');
      settlesOnLift = false;
    });
  }
  expand.addEventListener('click', () => {
    setComposerMax(!isMax());
    // Moving the card in the document takes the focus from a field inside it, so it is given back
    // after the move.
    field.focus();
  });
  for (const event of ['resize', 'scroll']) visualViewport?.addEventListener(event, layoutMaxComposer);
  window.LmrMomentsDoor!.register('moments.composer', layoutMaxComposer);
  const panel = neededElement('panel-moments');
  // Runs when the panel is hidden by any route; showing it again changes nothing.
  new MutationObserver(() => panel.hidden && rest()).observe(panel, { attributeFilter: ['hidden'] });
  return { rest, settle };
}
