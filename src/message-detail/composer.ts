/** The text box of a thread and its two buttons. */
import { clamp } from '../kernel/clamp';
import { liftAboveKeyboard } from '../kernel/composer-lift';
import { keepDraft } from '../kernel/drafts';
import { neededElement } from '../kernel/element';
import { runChecks, type SelfCheck } from '../kernel/self-check';
import { firstUnits } from '../kernel/text/shorten';
import { toast } from '../kernel/toast';
import { checkUserLogin } from '../messages/message-api';
import { currentThread } from '../messages/thread-state';
import { content, distanceToEnd, scrollToLatest } from './message-rows';
import { sendMessage } from './thread-send';

const LONGEST = 500;
const MOST_LINES = 6;
const RAISED_LINES = 15;
const AT_END_PX = 24;

const box = () => neededElement<HTMLTextAreaElement>('messageInputExpanded');
/** A line is as high as the phone's user has set the letters. */
const heightOf = (lines: number) => lines * Number.parseFloat(getComputedStyle(box()).lineHeight) + 16;
const sendButton = () => neededElement<HTMLButtonElement>('sendButton');
const expandButton = () => neededElement('messageInputExpand');

const CHECKS: SelfCheck<HTMLElement>[] = [
  {
    probe: 'message.composer.send-side',
    find(field) {
      const { left, width } = sendButton().getBoundingClientRect();
      const { right } = field.getBoundingClientRect();
      return width > 0 && left < right - 8 && { reason: 'other', sendX: left, inputR: right };
    },
  },
  {
    probe: 'message.composer.thread',
    find(field) {
      const under = Math.round(content().getBoundingClientRect().bottom - field.getBoundingClientRect().top);
      return under > 0 && { reason: 'thread', under };
    },
  },
];

let draft: ReturnType<typeof keepDraft> | undefined;

/** With a reason the box is locked and shows it. */
export function lockComposer(reason: string): void {
  box().disabled = reason !== '';
  box().placeholder = reason || '输入消息...';
  neededElement('messageLockNote').textContent = reason;
  updateSendButton();
}

/** Each peer has a text of their own; 0 is nobody. */
export const writeTo = (peer: number) => draft!.turnTo(peer ? `message ${peer}` : '');

function updateSendButton(): void {
  const isActive = box().value.trim() !== '' && !box().disabled;
  sendButton().classList.toggle('is-on', isActive);
  sendButton().disabled = !isActive || !currentThread() || draft!.isUnderWay();
}

function adjustHeight(): void {
  const field = box();
  const isRaised = 'tall' in field.dataset;
  // Measuring at the smallest height must not let the thread above jump.
  const bar = field.parentElement!;
  bar.style.minHeight = `${bar.offsetHeight}px`;
  field.style.height = '';
  const needed = field.value ? field.scrollHeight : 0;
  const height = isRaised ? heightOf(RAISED_LINES) : clamp(needed, heightOf(1), heightOf(MOST_LINES));
  field.style.height = `${height}px`;
  bar.style.minHeight = '';
  expandButton().hidden = !isRaised && needed < heightOf(MOST_LINES + 0.5);
  updateSendButton();
}

function setRaised(isRaised: boolean): void {
  if (isRaised) box().dataset['tall'] = '1';
  else delete box().dataset['tall'];
  const [expandIcon, collapseIcon] = expandButton().querySelectorAll('i');
  expandIcon!.hidden = isRaised;
  collapseIcon!.hidden = !isRaised;
  expandButton().setAttribute('aria-label', isRaised ? '收起输入框' : '拉高输入框');
  adjustHeight();
}

function onInput(event: Event): void {
  // Cutting while pinyin is being composed would break the keyboard's word.
  if (!(event as InputEvent).isComposing) keepLimit();
  adjustHeight();
}

function keepLimit(): void {
  if (box().value.length <= LONGEST) return;
  box().value = firstUnits(box().value, LONGEST);
  draft!.keep();
  toast('消息内容不能超过500字');
}

async function submit(): Promise<void> {
  const thread = currentThread();
  if (!thread || sendButton().disabled || checkUserLogin() !== thread.viewer) return;
  keepLimit();
  await draft!.send(({ text }, writtenAt) => sendMessage(thread, text.trim(), writtenAt));
  if (thread === currentThread()) box().focus({ preventScroll: true });
}

function bindSendButton(): void {
  // The press sends and is cancelled, so that the box keeps the focus and the keyboard stays open.
  const onPress = (event: Event) => {
    if ((event as MouseEvent).button) return;
    event.preventDefault();
    void submit();
  };
  sendButton().addEventListener('touchstart', onPress, { passive: false });
  sendButton().addEventListener('mousedown', onPress);
  // A click without a press comes from the keyboard.
  sendButton().addEventListener('click', ({ detail }) => detail === 0 && void submit());
}

/** When the keyboard or a growing box takes room from the thread, its end stays in sight. */
function keepEndInSight(): void {
  let height = 0;
  new ResizeObserver(() => {
    const lost = height - content().clientHeight;
    height = content().clientHeight;
    if (lost > 0 && distanceToEnd() - lost <= AT_END_PX) scrollToLatest();
  }).observe(content());
}

export function bindComposer(pane: HTMLElement): void {
  draft = keepDraft(box(), ({ text }) => (text ? adjustHeight() : setRaised(false)));
  box().addEventListener('input', onInput);
  box().addEventListener('compositionend', onInput);
  box().addEventListener('change', () => void runChecks(CHECKS, box(), () => !pane.hidden));
  expandButton().addEventListener('mousedown', event => event.preventDefault());
  expandButton().addEventListener('click', () => {
    setRaised(!('tall' in box().dataset));
    box().focus({ preventScroll: true });
  });
  bindSendButton();
  liftAboveKeyboard(pane, neededElement('messageInputBar'), 'message.composer.lift');
  keepEndInSight();
}
