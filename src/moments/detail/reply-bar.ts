/** The bar under a moment, for a comment or a reply. What is unsent stays for the next moment. */

import { liftAboveKeyboard } from '../../kernel/composer-lift';
import { neededElement } from '../../kernel/element';
import { toast } from '../../kernel/toast';
import { bindEmojis, bindPicture, onTapOutside, paintCounter } from '../composer/field-tools';
import { cut } from '../moment-parts';
import { needMember } from '../moment-rules';
import { act, type Entry, reasonOf, uploadImage } from '../moments-api';

const MOST = 500;
const PREVIEW_LENGTH = 20;
const MOST_LINES = 5;
const WRITE = '写评论...';
const BLOCKED = '对方已拉黑你，无法评论';

interface ReplyBarHost {
  page: HTMLElement;
  /** Of the moment that is painted. */
  momentId(): number;
  onSent(momentId: number): void;
}

const part = <T extends HTMLElement>(name: string) => neededElement<T>(`bottom${name}`);
export const alertUser = (text: string) => alert(text);

export function createReplyBar({ page, momentId, onSent }: ReplyBarHost) {
  const bar = part('InputBar');
  const compact = part<HTMLInputElement>('InputCompact');
  const field = part<HTMLTextAreaElement>('InputExpanded');
  const send = part<HTMLButtonElement>('SendBtn');
  const picture = bindPicture(part('ImageBtn'), part('ImageInput'), part('PreviewImage'), alertUser);
  let target: Entry | null = null;

  function paintBar(): void {
    const fits = paintCounter(part('CharCount'), field, MOST);
    send.disabled = field.disabled || field.readOnly || !fits || !field.value;
    send.textContent = field.readOnly ? '发送中...' : '发送';
    compact.value = field.disabled ? '' : cut(field.value.trim(), PREVIEW_LENGTH);
    compact.placeholder = field.disabled ? BLOCKED : WRITE;
    field.placeholder = target && !field.disabled ? `回复 ${target.name}：` : compact.placeholder;
    field.style.height = 'auto';
    if (!field.value || !bar.matches('.is-expanded')) return;
    const most = MOST_LINES * Number.parseFloat(getComputedStyle(field).lineHeight);
    field.style.height = `${Math.min(field.scrollHeight, most)}px`;
  }

  function setExpanded(on: boolean, to: Entry | null = null): void {
    target = to;
    bar.classList.toggle('is-expanded', on);
    paintBar();
    if (on) field.focus();
  }

  async function sendComment(): Promise<void> {
    const [content, moment_id, file] = [field.value.trim(), momentId(), picture.file()];
    const reply = { parent_id: target?.id, reply_to_user_id: target?.userId };
    if (!moment_id || !needMember(alertUser)) return;
    if (!content) return toast('请输入评论内容');
    if (content.length > MOST) return toast('评论内容不能超过500字');
    field.readOnly = true;
    paintBar();
    try {
      await act('comment', { moment_id, content, ...reply, image: await uploadImage(file) });
      field.value = '';
      picture.remove(file);
      setExpanded(false);
      onSent(moment_id);
    } catch (error) {
      const why = reasonOf(error, '评论失败', '评论失败，请重试');
      if (why.includes('拉黑') && momentId() === moment_id) setBlocked(true);
      toast(why);
    }
    field.readOnly = false;
    paintBar();
  }

  function setBlocked(on: boolean): void {
    field.disabled = on;
    compact.disabled = on;
    paintBar();
  }

  const expand = () => needMember(alertUser) && setExpanded(true);
  compact.addEventListener('click', expand);
  compact.addEventListener('keydown', ({ key }) => key === 'Enter' && setTimeout(expand));
  field.addEventListener('input', paintBar);
  send.addEventListener('click', () => void sendComment());
  bindEmojis(field, part('EmojiBtn'), part('EmojiPicker'), 'bottom-emoji-item');
  onTapOutside([bar], () => bar.matches('.is-expanded') && setExpanded(false));
  liftAboveKeyboard(page, bar);

  return {
    setBlocked,
    collapse: () => setExpanded(false),
    replyTo(comment: Entry): void {
      if (field.readOnly || !needMember(alertUser)) return;
      field.value = '';
      setExpanded(true, comment);
    },
    reset(): void {
      field.value = '';
      field.readOnly = false;
      picture.remove();
      setExpanded(false);
    },
  };
}
