/** The bar under a moment, for a comment or a reply. What is unsent waits for its own moment. */

import { liftAboveKeyboard } from '../../kernel/composer-lift';
import { neededElement } from '../../kernel/element';
import { shorten } from '../../kernel/text/shorten';
import { toast } from '../../kernel/toast';
import { bindEmojis, bindPicture, onTapOutside, paintCounter } from '../composer/field-tools';
import { needMember } from '../moment-rules';
import { type Entry, reasonOf, uploadImage } from '../moments-api';
import { sendComment } from '../send-once';

/** `moment-detail.html` shows it too, before the first letter. */
const MOST = 500;
const PREVIEW_LENGTH = 20;
const MOST_LINES = 5;
const WRITE = '写评论...';
const BLOCKED = '对方已拉黑你，无法评论';

interface Draft {
  momentId: number;
  text: string;
  picture: File | null;
  target: Entry | null;
  isSending: boolean;
  /** What gave way to a reply. It comes back when the reply is sent, or left empty. */
  aside: string[];
}

interface ReplyBarHost {
  page: HTMLElement;
  onSent(momentId: number): void;
}

const emptyDraft = (momentId: number): Draft => ({
  momentId,
  text: '',
  picture: null,
  target: null,
  isSending: false,
  aside: [],
});

const part = <T extends HTMLElement>(name: string) => neededElement<T>(`bottom${name}`);
export const alertUser = (text: string) => alert(text);

export function createReplyBar({ page, onSent }: ReplyBarHost) {
  const bar = part('InputBar');
  const compact = part<HTMLInputElement>('InputCompact');
  const field = part<HTMLTextAreaElement>('InputExpanded');
  const send = part<HTMLButtonElement>('SendBtn');
  const picture = bindPicture(part('ImageBtn'), part('ImageInput'), part('PreviewImage'), alertUser);
  const drafts = new Map<number, Draft>();
  let draft = emptyDraft(0);

  function paintBar(): void {
    const { target, isSending } = draft;
    field.readOnly = isSending;
    const fits = paintCounter(part('CharCount'), field, MOST);
    send.disabled = field.disabled || isSending || !fits || !field.value;
    send.textContent = isSending ? '发送中...' : '发送';
    compact.value = field.disabled ? '' : shorten(field.value.trim(), PREVIEW_LENGTH);
    compact.placeholder = field.disabled ? BLOCKED : WRITE;
    field.placeholder = target && !field.disabled ? `回复 ${target.name}：` : compact.placeholder;
    field.style.height = 'auto';
    if (!field.value || !bar.matches('.is-expanded')) return;
    const most = MOST_LINES * Number.parseFloat(getComputedStyle(field).lineHeight);
    field.style.height = `${Math.min(field.scrollHeight, most)}px`;
  }

  function takeBack(): void {
    if (field.value.trim() || !draft.aside.length) return;
    field.value = draft.aside.pop()!;
    draft.target = null;
  }

  function setExpanded(on: boolean, to: Entry | null = null): void {
    draft.target = to;
    if (!on) takeBack();
    bar.classList.toggle('is-expanded', on);
    paintBar();
    if (on) field.focus();
  }

  function keep(): void {
    draft.text = field.value;
    draft.picture = picture.file();
  }

  function show(next: Draft): void {
    draft = next;
    field.value = next.text;
    takeBack();
    picture.take(next.picture);
    bar.classList.remove('is-expanded');
    paintBar();
  }

  async function submit(): Promise<void> {
    keep();
    const sent = draft;
    const { momentId: moment_id, target, picture: file } = sent;
    const content = sent.text.trim();
    if (!moment_id || !needMember(alertUser)) return;
    if (!content) return toast('请输入评论内容');
    if (content.length > MOST) return toast('评论内容不能超过500字');
    sent.isSending = true;
    paintBar();
    try {
      const image = await uploadImage(file);
      await sendComment({
        moment_id,
        content,
        image,
        parent_id: target?.id,
        reply_to_user_id: target?.userId,
      });
      // A picture that was picked meanwhile stays.
      if (sent === draft) keep();
      const left = { aside: sent.aside, picture: sent.picture === file ? null : sent.picture };
      Object.assign(sent, emptyDraft(moment_id), left);
      if (sent === draft) show(sent);
      onSent(moment_id);
    } catch (error) {
      Object.assign(sent, { isSending: false, target });
      const why = reasonOf(error, '评论失败', '评论失败，请重试');
      if (why.includes('拉黑') && sent === draft) setBlocked(true);
      toast(why);
    }
    paintBar();
  }

  function setBlocked(on: boolean): void {
    field.disabled = on;
    compact.disabled = on;
    paintBar();
  }

  const expand = () => needMember(alertUser) && setExpanded(true, draft.target);
  compact.addEventListener('click', expand);
  compact.addEventListener('keydown', ({ key }) => key === 'Enter' && setTimeout(expand));
  field.addEventListener('input', paintBar);
  send.addEventListener('click', () => void submit());
  bindEmojis(field, part('EmojiBtn'), part('EmojiPicker'), 'bottom-emoji-item');
  onTapOutside([bar], ({ target }) => {
    // This one goes on with another text, or the same.
    const isReply = (target as Element).closest('[data-do="reply"]');
    if (bar.matches('.is-expanded') && !isReply) setExpanded(false);
  });
  liftAboveKeyboard(page, bar);

  return {
    setBlocked,
    /** Each moment has its own text, and its own send under way. */
    showDraftOf(momentId: number): void {
      keep();
      if (!drafts.has(momentId)) drafts.set(momentId, emptyDraft(momentId));
      show(drafts.get(momentId)!);
    },
    replyTo(comment: Entry): void {
      if (draft.isSending || !needMember(alertUser)) return;
      if (draft.target?.id !== comment.id) {
        if (field.value.trim()) draft.aside.push(field.value);
        field.value = '';
      }
      setExpanded(true, comment);
    },
    reset(): void {
      drafts.clear();
      show(emptyDraft(0));
    },
  };
}
