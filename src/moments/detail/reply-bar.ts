/** The bar under a moment, for a comment or a reply. Each of them has a text of its own. */

import { liftAboveKeyboard } from '../../kernel/composer-lift';
import { keepDraft, newestPlace } from '../../kernel/drafts';
import { neededElement } from '../../kernel/element';
import { shorten } from '../../kernel/text/shorten';
import { toast } from '../../kernel/toast';
import { bindEmojis, bindPicture, onTapOutside, paintCounter } from '../composer/field-tools';
import { needMember } from '../moment-rules';
import { type Entry, reasonOf, uploadImage } from '../moments-api';
import { sendComment } from '../publish-once';

/** `moment-detail.html` shows it too, before the first letter. */
const MOST = 500;
const PREVIEW_LENGTH = 20;
const MOST_LINES = 5;
const WRITE = '写评论...';
const BLOCKED = '对方已拉黑你，无法评论';

/**
 * What is stored with a draft to restore a reply: the ids go to the server, the name into the
 * placeholder.
 */
type Target = Pick<Entry, 'id' | 'userId' | 'name'>;

interface ReplyBarHost {
  page: HTMLElement;
  onSent(momentId: number): void;
}

const part = <T extends HTMLElement>(name: string) => neededElement<T>(`bottom${name}`);
export const alertUser = (text: string) => alert(text);

export function createReplyBar({ page, onSent }: ReplyBarHost) {
  const bar = part('InputBar');
  const compact = part<HTMLInputElement>('InputCompact');
  const field = part<HTMLTextAreaElement>('InputExpanded');
  const replyTo = part('ReplyTo');
  const send = part<HTMLButtonElement>('SendBtn');
  let momentId = 0;
  // The key of the text in the field: "comment 12 34" for a reply to comment 34 of moment 12.
  let place = '';
  let target: Target | undefined;
  /** The ids of the moment's comments, once they are known. */
  let answerable: Set<number> | undefined;
  const picture = bindPicture(part('ImageBtn'), part('ImageInput'), part('PreviewImage'), alertUser, () =>
    draft.keep(),
  );
  const draft = keepDraft<{ to: Target; picture: File }>(
    field,
    written => {
      target = written.to;
      picture.show(written.picture);
      paintBar();
    },
    () => ({ to: answered(), picture: picture.file() }),
  );

  /** Under a comment that was deleted nobody would read it: then it is a comment of its own. */
  const answered = () => (target && answerable?.has(target.id) !== false ? target : undefined);

  // Derives the whole bar from the field, the draft and the target, so it can be called after any
  // change to them.
  function paintBar(): void {
    const isSending = draft.isUnderWay();
    field.readOnly = isSending;
    const fits = paintCounter(part('CharCount'), field, MOST);
    // A field with only spaces still leaves the button on; `submit` then asks for a text.
    send.disabled = field.disabled || isSending || !fits || !field.value;
    send.textContent = isSending ? '发送中...' : '发送';
    compact.value = field.disabled ? '' : shorten(field.value.trim(), PREVIEW_LENGTH);
    compact.placeholder = field.disabled ? BLOCKED : WRITE;
    const to = answered();
    const naming = to && !field.disabled ? `回复 ${to.name}：` : '';
    field.placeholder = naming || compact.placeholder;
    // The first letter takes the placeholder's room.
    replyTo.textContent = naming;
    replyTo.hidden = !naming || !field.value;
    // Reset before measuring, because `scrollHeight` is never below the current height and the
    // field couldn't shrink. With lines of 20px it grows to 100px at most, then scrolls.
    field.style.height = 'auto';
    if (!field.value || !bar.matches('.is-expanded')) return;
    const most = MOST_LINES * Number.parseFloat(getComputedStyle(field).lineHeight);
    field.style.height = `${Math.min(field.scrollHeight, most)}px`;
  }

  function turnTo(next: string): void {
    place = next;
    draft.turnTo(next);
  }

  /** What was written last about the moment. */
  const turnToNewest = () => turnTo(momentId ? newestPlace(`comment ${momentId}`) : '');

  function setExpanded(on: boolean): void {
    // Whom it answers is given up only with an empty field.
    if (!on && !field.value.trim()) turnToNewest();
    // The class comes before `paintBar`, which sets a height only on an expanded bar.
    bar.classList.toggle('is-expanded', on);
    paintBar();
    if (on) field.focus();
  }

  async function submit(): Promise<void> {
    // Both are held because the viewer may turn to another moment or another reply while this is
    // being sent.
    const [about, from] = [momentId, place];
    const content = field.value.trim();
    if (!about || !needMember(alertUser)) return;
    if (!content) return toast('请输入评论内容');
    if (content.length > MOST) return toast('评论内容不能超过500字');
    const isSent = await draft.send(
      async ({ to, picture: file }, writtenAt) => {
        // The picture goes first, as the comment carries the result of its upload.
        const image = await uploadImage(file);
        // Both stay undefined for a comment that answers nobody.
        const target = { parent_id: to?.id, reply_to_user_id: to?.userId };
        await sendComment({ moment_id: about, content, image, ...target }, writtenAt);
      },
      error => {
        const why = reasonOf(error, '评论失败', '评论失败，请重试');
        // If another moment is open by now, its bar must not be locked for this one's author.
        if (why.includes('拉黑') && about === momentId) setBlocked(true);
        toast(why);
      },
    );
    if (!isSent) return;
    // A reply begun meanwhile has another place and stays open. The count below goes to the moment
    // it was sent to either way.
    if (from === place) setExpanded(false);
    onSent(about);
  }

  function setBlocked(on: boolean): void {
    field.disabled = on;
    compact.disabled = on;
    paintBar();
  }

  const expand = () => needMember(alertUser) && setExpanded(true);
  compact.addEventListener('click', expand);
  // The delay lets the Enter key finish first. Otherwise the focus would already be in the large
  // field and the key would add a line break there.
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
    commentsAre(found: readonly Entry[]): void {
      // From now on a target that isn't among these counts as deleted, and the text becomes a
      // comment of its own.
      answerable = new Set(found.map(({ id }) => id));
      paintBar();
    },
    turnTo(id: number): void {
      // Set before `turnToNewest`, which builds its key from it.
      momentId = id;
      // Until the new comments are known, a target restored from a draft is taken as still there.
      answerable = undefined;
      bar.classList.remove('is-expanded');
      turnToNewest();
    },
    replyTo({ id, userId, name }: Entry): void {
      if (!needMember(alertUser)) return;
      turnTo(`comment ${momentId} ${id}`);
      // Comes after `turnTo`, since restoring a draft sets the target too.
      target = { id, userId, name };
      setExpanded(true);
    },
  };
}
