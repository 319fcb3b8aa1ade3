/** Writing a moment and publishing it. Whatever fails, what was written stays. */
import { accountId } from '../../kernel/account';
import { neededElement } from '../../kernel/element';
import { onAccountChange } from '../../kernel/page-events';
import { probe } from '../../kernel/probe';
import { toast } from '../../kernel/toast';
import { act, BadAnswer, momentsOf, read, reasonOf, uploadImage } from '../moments-api';
import { sendOnce } from '../send-once';
import { bindComposerLayout } from './composer-layout';
import { bindEmojis, bindPicture, paintCounter } from './field-tools';
import { bindWorkSearch } from './work-title-search';

/** `moments.html` shows and keeps these limits too. */
const MOST = { title: 50, text: 5000 };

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
  const work = bindWorkSearch(field, paintSend);
  const picture = bindPicture(
    neededElement('imageBtn'),
    neededElement('imageInput'),
    neededElement('previewImageContainer'),
    toast,
  );
  bindEmojis(field, neededElement('emojiBtn'), neededElement('emojiPicker'), 'emoji-item');

  function paintSend(): void {
    const fits = paintCounter(neededElement('charCount'), field, MOST.text);
    send.disabled = field.readOnly || !fits || !(field.value || work.workId());
  }

  function lock(on: boolean): void {
    field.readOnly = on;
    titleField.readOnly = on;
    send.textContent = on ? '发送中...' : '发送';
    paintSend();
  }

  function reset(sent = picture.file()): void {
    field.value = '';
    titleField.value = '';
    picture.remove(sent);
    work.reset();
    layout.rest();
    lock(false);
  }

  async function publishMoment(): Promise<void> {
    const [content, title, track_id, file] = [
      work.endSearch().trim(),
      titleField.value.trim(),
      work.workId(),
      picture.file(),
    ];
    const complaint = complaintAbout(content, title, Boolean(track_id));
    if (complaint) return toast(complaint);
    lock(true);
    try {
      const image = await uploadImage(file);
      await sendOnce('moment', JSON.stringify([title, track_id]), content, ownMoments, () =>
        act('publish', { content, title: title || undefined, image, track_id }),
      );
    } catch (error) {
      if (error instanceof BadAnswer)
        probe('moment.publish', { reason: 'bad-json', key: 'bad-json', ...error.facts });
      lock(false);
      return toast(reasonOf(error, '发布失败', '发布失败，请重试'));
    }
    reset(file);
    onPublished();
  }

  field.addEventListener('input', paintSend);
  send.addEventListener('click', () => void publishMoment());
  onAccountChange(() => reset());
}
