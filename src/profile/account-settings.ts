/** "账号与安全" and what of the account shows on the profile card: avatar, name and signature. */

import { accountId, viewerName, watchAccount } from '../kernel/account';
import { keepDraft, writeDraft } from '../kernel/drafts';
import { element } from '../kernel/element';
import { EMPTY_PICTURE } from '../kernel/empty-picture';
import { declareIsland, openIsland } from '../kernel/open-island';
import { onAccountChange } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { askServer } from '../kernel/request/ask-server';
import { toast } from '../kernel/toast';
import { button, field, messageLine, onTap, typedIn, write } from '../native/account/form-parts';
import { bindOverlay, closeWhenAnswered, tellWhenAnswered } from '../native/layers/profile-pages';
import {
  answerTo,
  changeOnce,
  maskEmail,
  maskPhone,
  NOT_LOADED,
  postJson,
  postParts,
  profileNow,
  withProfile,
} from './profile-data';
import { paintBinding } from './wechat-manage';

const ISLAND = { key: 'lmr-view-account', script: 'account-host', host: 'LmrViewAccountHost' };
const PICTURE_TYPES = ['image/jpeg', 'image/png'];
/**
 * That makes 10,485,760 bytes. A file of just this size still passes, as upload refuses only what
 * is larger.
 */
const PICTURE_BYTES = 10 * 1024 * 1024;

/** The account page shows the picture of the profile card, or the letter in its place. */
function paintAvatar(): void {
  const card = element<HTMLImageElement>('profile-avatar-img');
  const preview = element<HTMLImageElement>('account-avatar-preview')!;
  const letter = element('account-avatar-fallback')!;
  // A missing or hidden card gives false here, and so does a source that is an inline GIF, so the
  // letter shows instead.
  const has = card?.hidden === false && card.src !== '' && !card.src.includes('data:image/gif');
  if (has) preview.src = card.src;
  preview.hidden = !has;
  letter.hidden = has;
  // The fallback uses || so that an empty text, not just a missing element, ends in 'L'.
  letter.textContent = element('profile-avatar-user')?.textContent?.trim().charAt(0) || 'L';
}

/** Nobody finds another's things here, not even while the server doesn't answer. */
function forgetAccount(): void {
  for (const name of ['nickname-value', 'signature-value', 'phone-mask', 'email-mask', 'wx-mask']) {
    write(`account-${name}`, '');
  }
  write('account-avatar-fallback', '');
  element<HTMLImageElement>('account-avatar-preview')!.src = EMPTY_PICTURE;
}

/**
 * The avatar is painted at once from the page, while the texts wait for the profile. Without a
 * profile both masks say so, and the name and signature stay as they were.
 */
export function paintAccount(): Promise<void> {
  paintAvatar();
  return withProfile(profile => {
    write('account-phone-mask', profile ? maskPhone(profile.phone) : NOT_LOADED);
    write('account-email-mask', profile ? maskEmail(profile.email) : NOT_LOADED);
    if (!profile) return;
    write('account-nickname-value', profile.username ?? '');
    write('account-signature-value', profile.signature ?? '');
  });
}

/**
 * Returns the falsy id after the toast, so callers need only test the result and stop.
 */
function needUser(): number {
  const id = accountId();
  if (!id) toast('请先登录');
  return id;
}

async function upload(picture: File): Promise<void> {
  if (!PICTURE_TYPES.includes(picture.type)) return toast('请选择 JPG 或 PNG 图片');
  if (picture.size > PICTURE_BYTES) {
    probe('profile.avatar', { via: 'click', reason: 'oversize', key: 'upload', bytes: picture.size });
    return toast('图片不能超过 10MB');
  }
  toast('正在上传头像…');
  interface Answer {
    status?: string;
    avatarUrl?: string;
    message?: string;
  }
  // Must be taken before the first await: the upload may end after another account has come in,
  // and its picture must not land on that one's card.
  const sameAccount = watchAccount();
  const username = viewerName();
  const fields = { avatar: picture, ...(username && { username }) };
  // A failed request becomes an answer without a status, so it takes the same path as a refusal.
  // An answer that can't be parsed gives an empty message, which falls through to the general text
  // below.
  const answer = await postParts<Answer>('api/upload_avatar.php', fields).catch(
    (error): Answer => ({ message: error instanceof SyntaxError ? '' : '头像上传失败' }),
  );
  if (!sameAccount()) return;
  if (answer.status !== 'success') {
    const reason = answer.message || '上传失败';
    probe('profile.avatar', { reason, key: 'upload' });
    return toast(reason);
  }
  const address = window.LmrSocialAvatar?.(answer.avatarUrl) ?? answer.avatarUrl ?? '';
  const image = element<HTMLImageElement>('profile-avatar-img')!;
  // The address may be the old one, and the browser must not show the old picture.
  image.src = `${address}${address.includes('?') ? '&' : '?'}v=${Date.now()}`;
  window.LmrNativeBootstrap!.changeUser({ avatar_url: image.src });
  image.hidden = false;
  element('profile-avatar-user')!.hidden = true;
  toast('头像已更新');
  // Comes last because it reads the card's source and hidden state, both set just above.
  paintAvatar();
}

function bindAvatar(): void {
  const input = element<HTMLInputElement>('avatar-upload');
  if (!input) return;
  const choose = () => void (needUser() && input.click());
  onTap('change-avatar-link', choose);
  document.querySelector('.profile-avatar-stack')?.addEventListener('click', choose);
  input.addEventListener('change', () => {
    const picture = input.files?.[0];
    // Emptied so that picking the same file again still fires a change. The file has to be read
    // first, as this clears the list too.
    input.value = '';
    if (picture) void upload(picture);
  });
}

interface TextSetting {
  /** Part of its elements' ids. */
  name: 'nickname' | 'signature';
  /**
   * The field's name both in the profile that is read and in the body that is posted.
   */
  key: 'username' | 'signature';
  /** Why it can't be saved, or nothing. */
  wrong?(text: string): string;
  saved?(text: string): void;
}

/**
 * fill, save and leave share one draft and the value in given, which tells text that was typed
 * from text that was filled in.
 */
function bindText({ name, key, wrong, saved }: TextSetting): void {
  const page = `profile-edit-${name}`;
  const input = field(`edit-${name}-input`);
  const tell = messageLine(`edit-${name}-msg`);
  const draft = keepDraft(input);
  /** What holds until another is saved. */
  let given = '';

  async function fill(): Promise<void> {
    tell('');
    draft.turnTo(name);
    // Read before the field is filled below, since afterwards any text would look like a draft.
    const isDraft = input.value !== '';
    given = element(`account-${name}-value`)!.textContent;
    if (!isDraft) input.value = given;
    await withProfile(profile => {
      if (!profile) return;
      // Whoever has begun to type keeps the text.
      const isUntouched = !isDraft && input.value === given;
      // Replaced only after the comparison above. If given was "Ann" and the field now says
      // "Anna", a profile with "Bea" leaves "Anna" in place but makes "Bea" the value to compare
      // with.
      given = profile[key] ?? '';
      if (isUntouched) input.value = given;
    });
  }

  async function save(): Promise<void> {
    const text = typedIn(input.id);
    const reason = wrong?.(text);
    if (reason) return tell(reason);
    const close = closeWhenAnswered(page);
    // The last function compares the profile's value with the text, which shows whether the change
    // has already been made.
    const ask = () =>
      changeOnce(
        [key, text],
        () => answerTo(postJson('api/update-profile.php', { [key]: text })),
        async () => (await profileNow())[key] === text,
      );
    const question = {
      button: button(`edit-${name}-submit`),
      ask,
      tell: tellWhenAnswered(page, tell),
      refused: '保存失败',
    };
    // Without success the page stays open with the text in its field, and nothing is repainted.
    if (!(await draft.send(() => askServer(question)))) return;
    saved?.(text);
    void paintAccount();
    close();
  }

  const drop = () => writeDraft(name, { text: '' });

  // Text typed back to the given value is no change, so no draft of it is kept.
  input.addEventListener('input', () => input.value === given && drop());
  // Whoever leaves has given it up, unless it is being saved. An app that ends closes no page.
  const leave = () => draft.isUnderWay() || drop();
  bindOverlay(`btn-edit-${name}`, page, () => void fill(), leave);
  onTap(`edit-${name}-submit`, () => void save());
}

function showNewName(name: string): void {
  write('profile-name', name);
  window.LmrProfileCenter!.paintDefaultNameEdit(name);
  window.LmrNativeBootstrap!.changeUser({ nickname: name });
}

export function bindAccountSettings(): void {
  declareIsland({ key: ISLAND.key, label: '账号与安全', file: 'account-island', defaultOn: true });
  onTap('btn-profile-home', () => {
    const id = needUser();
    if (id) window.switchToPersonalHomePage?.(id);
  });
  onAccountChange(forgetAccount);
  bindAvatar();
  onTap('profile-name-edit', () => element('btn-edit-nickname')?.click());
  bindText({
    name: 'nickname',
    key: 'username',
    // Both ends are allowed. The length counts UTF-16 units, so an emoji may take two or more of
    // the 20.
    wrong: text => (text.length < 2 || text.length > 20 ? '昵称长度需在2-20个字符之间' : ''),
    saved: showNewName,
  });
  bindText({
    name: 'signature',
    key: 'signature',
    // An empty signature passes, which lets one be removed.
    wrong: text => (text.length > 80 ? '签名不能超过80字' : ''),
  });
  // Each opening paints afresh. The three run side by side, so a slow one doesn't hold up the
  // others.
  bindOverlay('btn-settings-account', 'profile-account', () => {
    void paintAccount();
    void paintBinding();
    void openIsland(ISLAND);
  });
}
