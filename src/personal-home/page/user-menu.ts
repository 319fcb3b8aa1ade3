/** The three dots on another user's home: blocking, and for the staff the user's group and role. */
import { isMember, isOwner, isStaff } from '../../kernel/account';
import { neededElement } from '../../kernel/element';
import { html, paint } from '../../kernel/html';
import { toast } from '../../kernel/toast';
import { onEscape, onTapOutside } from '../../moments/composer/field-tools';
import { confirmAction } from '../../moments/confirm-dialog';
import { blockQuestion, blockWord, flipBlock } from '../../moments/moment-actions';
import { onAction } from '../../moments/moment-parts';
import { isViewer } from '../../moments/moment-rules';
import { blockState, postFields, Refused } from '../../moments/moments-api';
import type { TargetUser } from './home-hero';

/** Those after the first are offered; whoever is in one already can be put back into the first. */
const GROUPS = { normal: '会员', editor: '编辑', admin: '管理员' };
const REQUEST_FAILED = '请求失败，请稍后重试';

/**
 * Names what a tap will do, not what the user is now.
 */
const promoterLabel = ({ isPromoter }: TargetUser) => (isPromoter ? '卸任推荐官' : '设为推荐官');

/**
 * The target is asked for afresh at each step, because a dialog or a request may outlast the user
 * on the page. After a change, renew loads the page again to show the new group or role.
 */
export function createUserMenu(target: () => TargetUser, renew: () => void) {
  const button = neededElement('userGroupMenuBtn');
  const menu = neededElement('userMenu');
  const blockText = neededElement('personalHomeBlockMenuText');

  function show(on: boolean): void {
    menu.hidden = !on;
    button.setAttribute('aria-expanded', String(on));
  }

  // Gives the state and also writes the menu's word for it, but the word only if the page still
  // holds the very same user object. Without an answer the user counts as not blocked.
  async function isBlocked(user: TargetUser): Promise<boolean> {
    const byMe = (await blockState(user.id))?.byMe ?? false;
    if (target() === user) blockText.textContent = blockWord(byMe);
    return byMe;
  }

  // Shared by the group and the promoter entries. The id is held from before the question, so the
  // request goes to the user who was asked about. A refusal is worded by the caller from the
  // server's message; other failures get the general text.
  async function change(
    question: string,
    file: string,
    fields: object,
    done: string,
    refused: (why: string) => string,
  ) {
    const { id } = target();
    show(false);
    if (!(await confirmAction(question))) return;
    try {
      await postFields(file, { user_id: id, ...fields });
      toast(done);
      // Ids are compared here, not objects: a reload in the meantime makes a new object for the
      // same user, and that page still needs renewing.
      if (target().id === id) renew();
    } catch (error) {
      toast(error instanceof Refused ? refused(error.message) : REQUEST_FAILED);
    }
  }

  button.addEventListener('click', () => {
    show(Boolean(menu.hidden));
    // Asked at each opening, since the block may have changed elsewhere. Until the answer comes,
    // the menu shows the last known word.
    if (!menu.hidden) void isBlocked(target());
  });
  onTapOutside([button, menu], () => show(false));
  onEscape(menu.parentElement!, '#userMenu:not([hidden])', () => show(false));
  onAction(menu, {
    group({ dataset }) {
      // The code comes from the button that paintMenu wrote, so it is one of the keys of GROUPS.
      const user_group = dataset['ug'] as keyof typeof GROUPS;
      const question = `确定要将用户调整为${GROUPS[user_group]}吗？`;
      return change(
        question,
        'update-user-group.php',
        { user_group },
        '用户组更新成功！',
        why => `更新失败：${why || '未知错误'}`,
      );
    },
    promoter({ dataset }) {
      // Taken before the change, so that the success message names the action done even after the
      // reload has turned the role around.
      const label = promoterLabel(target());
      return change(
        `确定要${label}吗？`,
        'promoter-set.php',
        { action: dataset['pr'] },
        `${label}成功`,
        why => why || '操作失败',
      );
    },
    async block() {
      const user = target();
      show(false);
      // The state is asked for again, so that the question and the flip rest on the server's
      // answer and not on the word in the menu.
      const blocked = await isBlocked(user);
      // Stops if the page has another user object by now, or if the button is no longer laid out
      // because its page was hidden.
      if (target() !== user || button.offsetParent === null) return;
      const sure = await confirmAction(blockQuestion(user.name || '用户', blocked, '与你互动'));
      // The state held here is the one from before the flip, so the toast below uses the same word
      // that the menu offered.
      if (!sure || !(await flipBlock(user.id, blocked))) return;
      const isWaiting =
        window.LmrLayers!.top()?.element.contains(button) && !document.activeElement?.matches('input');
      // Whatever list is on the page may hold this user. Who has gone on to something else, or listens, keeps that.
      if (isWaiting && !window.__lmrMiniCore?.wantsPlaying()) location.reload();
      else toast(`${blockWord(blocked)}成功`);
    },
  });

  return {
    clear(): void {
      show(false);
      blockText.textContent = blockWord(false);
    },
    paintMenu(): void {
      const user = target();
      // The site owner counts as an admin here, so the admin entry becomes the way back to the
      // first group.
      const level = user.level === '站长' ? GROUPS.admin : user.level;
      const [normal, ...others] = Object.keys(GROUPS) as (keyof typeof GROUPS)[];
      // An editor gives normal and admin: their own group is swapped for the first one, and the
      // other stays on offer.
      const groups = others.map(code => (GROUPS[code] === level ? normal! : code));
      const items = [
        ...(isStaff() ? groups : []).map(
          code =>
            html`<button class="user-group-menu-item" type="button" data-do="group" data-ug="${code}">${GROUPS[code]}</button>`,
        ),
        isOwner() &&
          user.level !== '站长' &&
          html`<button class="user-group-menu-item" type="button" data-do="promoter" data-pr="${user.isPromoter ? 'resign' : 'set'}">${promoterLabel(user)}</button>`,
      ];
      paint(neededElement('userGroupMenuItems'), html`${items}`);
      neededElement('userGroupMenuSeparator').hidden = !isStaff();
      // Hidden from guests and on one's own page, and also until the level is known, since the
      // entries depend on it.
      neededElement('userGroupMenuContainer').hidden =
        !isMember() || user.level === undefined || isViewer(user.id);
    },
  };
}
