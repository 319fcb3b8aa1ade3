/** Writing a moment and publishing it. Whatever fails, what was written stays. */
import { accountId } from '../../kernel/account';
import { keepDraft } from '../../kernel/drafts';
import { neededElement } from '../../kernel/element';
import { probe } from '../../kernel/probe';
import { toast } from '../../kernel/toast';
import { BadAnswer, momentsOf, publish, read, reasonOf, uploadImage } from '../moments-api';
import { publishOnce } from '../publish-once';
import { bindComposerLayout } from './composer-layout';
import { bindEmojis, bindPicture, paintCounter } from './field-tools';
import { bindWorkSearch, type ChosenWork } from './work-title-search';

/** `moments.html` shows the second too, before the first letter. */
const MOST = { title: 50, text: 5000 };

/**
 * Returns an empty string when nothing is wrong. A picture alone is not enough: there must be text
 * or a work. Lengths are in UTF-16 units, so 😀 counts as two.
 */
function complaintAbout(content: string, title: string, hasWork: boolean): string {
  if (!content && !hasWork) return '请输入动态内容或选择作品';
  if (title.length > MOST.title) return `标题不能超过${MOST.title}字`;
  return content.length > MOST.text ? `动态内容不能超过${MOST.text}字` : '';
}

const ownMoments = async () => momentsOf(await read('moments.php', { action: 'list', user_id: accountId() }));

export function bindComposer(onPublished: () => void): void {
  const field = neededElement<HTMLTextAreaElement>('publishTextarea');
  const titleField = neededElement<HTMLInputElement>('publishTitleInput');
  const send = neededElement<HTMLButtonElement>('sendBtn');
  const layout = bindComposerLayout(field, titleField);
  // Reads `draft` only when called. The work search and the picture need this callback before the
  // draft exists, and the draft in turn needs both of them.
  const keep = () => draft.keep();
  const work = bindWorkSearch(field, () => {
    keep();
    paintSend();
  });
  const picture = bindPicture(
    neededElement('imageBtn'),
    neededElement('imageInput'),
    neededElement('previewImageContainer'),
    toast,
    keep,
  );
  const draft = keepDraft<{ title: string; work: ChosenWork; picture: File }>(
    field,
    written => {
      titleField.value = written.title ?? '';
      work.show(written.work);
      picture.show(written.picture);
      // While sending, a read-only field also stops typeInto, and so the emojis and "#", and keeps
      // the send button disabled through paintSend.
      const isSending = draft.isUnderWay();
      field.readOnly = isSending;
      titleField.readOnly = isSending;
      send.textContent = isSending ? '发送中...' : '发送';
      // Comes after both values are set, because settle decides from them whether the title row
      // shows.
      layout.settle('blur');
      paintSend();
    },
    () => ({ title: titleField.value, work: work.chosen(), picture: picture.file() }),
  );
  bindEmojis(field, neededElement('emojiBtn'), neededElement('emojiPicker'), 'emoji-item');

  function paintSend(): void {
    const fits = paintCounter(neededElement('charCount'), field, MOST.text);
    // Judges the raw text, so a lone space enables the button, and complaintAbout then rejects it
    // after trimming.
    send.disabled = field.readOnly || !fits || !(field.value || work.chosen());
  }

  function tellFailure(error: unknown): void {
    if (error instanceof BadAnswer)
      probe('moment.publish', { reason: 'bad-json', key: 'bad-json', ...error.facts });
    toast(reasonOf(error, '发布失败', '发布失败，请重试'));
  }

  async function publishMoment(): Promise<void> {
    // Ending the search cuts an unfinished one from the text: "Hello #" is published as "Hello".
    const [content, title, track_id] = [work.endSearch().trim(), titleField.value.trim(), work.chosen()?.id];
    const complaint = complaintAbout(content, title, Boolean(track_id));
    if (complaint) return toast(complaint);
    const isSent = await draft.send(async (written, writtenAt) => {
      const image = await uploadImage(written.picture);
      // The array keeps title and work apart. Without a work its id becomes null, as in
      // ["Hi",null].
      await publishOnce('moment', {
        place: JSON.stringify([title, track_id]),
        text: content,
        writtenAt,
        list: ownMoments,
        post: () => publish('publish', { content, title: title || undefined, image, track_id }),
      });
    }, tellFailure);
    // After a failure the fields and the layout stay as they are, ready for another try.
    if (!isSent) return;
    layout.rest();
    onPublished();
  }

  field.addEventListener('input', paintSend);
  // The title has no part in paintSend, so only the draft needs to know.
  titleField.addEventListener('input', keep);
  send.addEventListener('click', () => void publishMoment());
  // Stays last, when everything the draft's callbacks use has been set up.
  draft.turnTo('moment');
}
