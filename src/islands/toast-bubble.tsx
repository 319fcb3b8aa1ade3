/*
 * Shows one short message at a time in a bubble and takes it away again by timers. `notify` writes
 * text and phase into a shared record, and the draw function given to `app` reads that record, so
 * each later phase change redraws by itself. The bubble's host is created at the first message and
 * then kept; between messages it is merely empty. The timer constants and the animation lengths in
 * the stylesheet depend on each other and must be changed together.
 */
import { app, record, type ViewApp } from './view-runtime';

type Tone = 'ok' | 'warn';

interface Notice {
  shown: boolean;
  /**
   * Becomes the class suffix that picks the animation; empty while nothing is shown.
   */
  phase: '' | 'enter' | 'hold' | 'leave';
  title: string;
  desc: string;
  tone: Tone;
}

/**
 * All three times count from the call of `notify`. Each leaves its animation room to finish:
 * entering takes 580 ms and holding starts at 590; leaving starts at 2300, takes 340 ms and ends
 * at 2640, before the bubble is removed at 2700.
 */
const HOLD_AT_MS = 590;
const LEAVE_AT_MS = 2300;
const GONE_AT_MS = 2700;
const STYLE_ID = 'lmr-wx-bubble-style';

const SIGNS: Record<Tone, string> = {
  ok: 'M5 12.5l4.6 4.6L19.2 7.4',
  warn: 'M12 5.5v8.2M12 18v.4',
};

/**
 * The plain bubble is transparent, so it is the phase class that makes it visible. With reduced
 * motion it is opaque from the start and nothing moves.
 */
const STYLE = `
.lmr-wx-bubble-host { position: fixed; inset: auto 0 var(--lmr-toast-bottom, 19%); z-index: 2147483647; display: flex; justify-content: center; pointer-events: none }
.lmr-wx-bubble { position: relative; display: flex; box-sizing: border-box; min-width: 172px; max-width: 82%; align-items: center; gap: 10px; padding: 12px 18px 12px 14px; overflow: hidden; border-radius: var(--lmr-r-3); background: rgb(255 255 255 / .97); box-shadow: 0 12px 40px rgb(28 35 33 / .2); color: #1c2321; font-family: var(--lmr-sans); opacity: 0; transform: translateY(14px) scale(.94) }
.lmr-wx-bubble__icon { display: grid; flex: none; width: 28px; height: 28px; place-items: center; border-radius: 50%; background: #07c160 }
.lmr-wx-bubble--warn .lmr-wx-bubble__icon { background: #fa5151 }
.lmr-wx-bubble__icon svg { width: 17px; height: 17px; fill: none; stroke: #fff; stroke-linecap: round; stroke-linejoin: round; stroke-width: 2.6 }
.lmr-wx-bubble__body { min-width: 0; overflow-wrap: anywhere }
.lmr-wx-bubble__title { font-size: 15px; font-weight: 600; line-height: 21px }
.lmr-wx-bubble__desc { color: #626b67; font-size: 12.5px; line-height: 18px }
.lmr-wx-bubble__bar { position: absolute; inset: auto 0 0; height: 2px; background: #07c160; transform-origin: left; animation: lmr-wx-bubble-bar 2.2s linear both }
.lmr-wx-bubble--enter { animation: lmr-wx-bubble-enter .58s both }
.lmr-wx-bubble--hold { opacity: 1; transform: none }
.lmr-wx-bubble--leave { animation: lmr-wx-bubble-leave .34s ease-in both }
@keyframes lmr-wx-bubble-enter { 55% { opacity: 1; transform: translateY(-3px) scale(1.01) } to { opacity: 1; transform: none } }
@keyframes lmr-wx-bubble-leave { from { opacity: 1; transform: none } to { opacity: 0; transform: translateY(-8px) scale(.97) } }
@keyframes lmr-wx-bubble-bar { from { transform: scaleX(0) } }
@media (prefers-reduced-motion: reduce) { .lmr-wx-bubble { opacity: 1; transform: none; animation: none } .lmr-wx-bubble__bar { display: none } }
`;

/** The app's one short notice. A new text takes the place of the one on screen. */
export function createNotices() {
  // Stays null until a bubble could be made, so a call that came before the body existed doesn't
  // spoil the next.
  let notice: Notice | null = null;
  let timers: number[] = [];

  return function notify(title = '', desc = '', tone?: string): boolean {
    // Refused before the timers are touched: an empty call leaves the notice on screen to run its
    // time.
    if (!title && !desc) return false;
    const now = (notice ??= createBubble());
    if (!now) return false;
    // Without this, the timers of the previous notice would make the new one leave early.
    timers.forEach(clearTimeout);
    // Every field is written, so no description or tone is left over from the last notice. Any
    // tone other than `warn` counts as `ok`.
    Object.assign(now, { shown: true, phase: 'enter', title, desc, tone: tone === 'warn' ? 'warn' : 'ok' });
    const later = (ms: number, change: Partial<Notice>) =>
      window.setTimeout(() => Object.assign(now, change), ms);
    timers = [
      later(HOLD_AT_MS, { phase: 'hold' }),
      later(LEAVE_AT_MS, { phase: 'leave' }),
      later(GONE_AT_MS, { shown: false, phase: '' }),
    ];
    return true;
  };
}

/**
 * Gives null while the document has no body. Each call appends another host, so the caller has to
 * keep the record it gets.
 */
export function createBubble(): Notice | null {
  if (!document.body) return null;
  addStyle();
  const notice = record<Notice>({ shown: false, phase: '', title: '', desc: '', tone: 'ok' });
  const host = document.createElement('div');
  host.className = 'lmr-wx-bubble-host';
  // The live region is in the page before any text arrives, since screen readers announce changes
  // inside a region they already know.
  host.setAttribute('role', 'status');
  document.body.append(host);
  // `shown` and the spread fields are read during drawing, which ties the redraw to them.
  app(host, () => notice.shown && <Bubble {...notice} />) satisfies ViewApp;
  return notice;
}

function Bubble({ phase, title, desc, tone }: Notice) {
  return (
    <div class={`lmr-wx-bubble lmr-wx-bubble--${tone} lmr-wx-bubble--${phase}`}>
      <span class="lmr-wx-bubble__icon" aria-hidden="true">
        <svg viewBox="0 0 24 24">
          <path d={SIGNS[tone]} />
        </svg>
      </span>
      <div class="lmr-wx-bubble__body">
        <div class="lmr-wx-bubble__title">{title}</div>
        {desc && <div class="lmr-wx-bubble__desc">{desc}</div>}
      </div>
      {tone === 'ok' && <i class="lmr-wx-bubble__bar" />}
    </div>
  );
}

function addStyle(): void {
  // The id keeps it to one style element, however many bubbles are made.
  if (document.getElementById(STYLE_ID)) return;
  const style = document.createElement('style');
  style.id = STYLE_ID;
  style.textContent = STYLE;
  document.head.append(style);
}
