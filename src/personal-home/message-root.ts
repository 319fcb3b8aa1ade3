/** The layer that holds the message pages: conversations, one thread, and the two pages of notifications. */
import { isMember } from '../kernel/account';
import { probe } from '../kernel/probe';
import { CLOSED, createMessageSlide, type Offsets } from './message-slide';
import { setShown } from './set-shown';
import { pollUnread, updateUnreadBadge } from './unread-badge';

interface MessageRoot {
  openMessageRoot(): boolean;
  closeMessageRoot(): void;
  /** Slides the pane in; null when there is none, or when a guest asks for the conversations. */
  showMessagePane(id: string, bodyClass: string): HTMLElement | null;
  hideMessagePanes(): void;
  /** Whether something lies over the conversations. */
  isMessageSubPane(): boolean;
  isMessageRootOpen(): boolean;
  pollUnread(): Promise<void>;
  updateUnreadBadge(count: unknown): void;
  /** The user whose personal home opened the thread, 0 for none. */
  getReturnUid(): number;
  setReturnUid(userId: number): void;
}

declare global {
  interface Window {
    LmrSocialMessage?: MessageRoot;
  }
}

export const MESSAGES = 'lmr-message-root';
/** The further step to what lies over the conversations, or to a thread from a personal home. */
export const OVER_CONVERSATIONS = 'lmr-message-pane';
export const LIST = { id: 'message-list-container', bodyClass: 'show-message-list' };
export const THREAD = { id: 'message-detail-container', bodyClass: 'show-message-detail' };
export const COMMENTS = { id: 'comment-notifications-container', bodyClass: 'show-comment-notifications' };
export const LIKES = { id: 'like-notifications-container', bodyClass: 'show-like-notifications' };

const PANES = [LIST, THREAD, COMMENTS, LIKES];
const OVER_LIST = [THREAD, COMMENTS, LIKES];
/**
 * What gets covered moves aside to the left by 30% of the width: 108 px of 360.
 */
const PAGE_SHIFT = -0.3;

const has = ({ bodyClass }: typeof LIST) => document.body.classList.contains(bodyClass);
const byId = (id: string) => document.getElementById(id);

export function createMessageRoot(): MessageRoot {
  const slide = createMessageSlide(
    LIST.id,
    OVER_LIST.map(pane => pane.id),
  );
  const root = () => byId(MESSAGES);
  const isOpen = () => Boolean(root()?.classList.contains('is-open'));
  const isSub = () => OVER_LIST.some(has);
  // Read when Back leaves a thread. `slideOut` sets it to 0, so it lasts no longer than one
  // opening of the layer.
  let returnUid = 0;

  function hide(panes: readonly (typeof LIST)[]): void {
    for (const { id } of panes) setShown(byId(id), false);
  }

  function dropClasses(panes: readonly (typeof LIST)[]): void {
    document.body.classList.remove(...panes.map(pane => pane.bodyClass));
  }

  function leaveThread(): void {
    // Goes by the class on the body, so callers must run this before they drop the thread's class.
    if (has(THREAD)) window.MessageDetailModule?.cleanup();
  }

  // The body's mark is also read by `showMessagePane`, which doesn't take its shortcut while a
  // slide is under way.
  function markSliding(on: boolean): void {
    document.body.classList.toggle('lmr-message-sliding', on);
    root()?.classList.toggle('is-sliding', on);
  }

  function hideMessagePanes(): void {
    leaveThread();
    hide(PANES);
    dropClasses(PANES);
  }

  function openMessageRoot(): boolean {
    const layer = root();
    if (!layer) return false;
    window.LmrLayers!.inPlace(() => {
      window.LmrSocialOverlay?.hideMomentOverlay();
      window.LmrSocialOverlay?.hidePersonalHome();
      window.LmrLayers!.open({
        key: MESSAGES,
        kind: 'page',
        element: layer,
        show() {
          layer.classList.add('is-open');
          document.body.classList.add('lmr-message-open');
        },
        hide: slideOut,
      });
    });
    return true;
  }

  /** Back leads from a thread to the conversations, or to the personal home where that was opened. */
  function markStep(pane: HTMLElement): void {
    // The list is the ground floor of the layer, so showing it takes the further step away. As
    // 'replaced' this doesn't count as Back in `hide` below.
    if (pane.id === LIST.id) return void window.LmrLayers!.close(OVER_CONVERSATIONS, 'replaced');
    window.LmrLayers!.open({
      key: OVER_CONVERSATIONS,
      kind: 'step',
      element: pane,
      hide(how) {
        // Leads on only when the step itself was closed and the layer is still open. If the whole
        // layer goes, there is nothing to go back to within it.
        if (how !== 'closed' || !window.LmrLayers!.isOpen(MESSAGES)) return;
        // Kept in a local because the switch may close the layer, which sets `returnUid` to 0
        // before the probe reads it.
        const home = returnUid;
        if (!home) return window.switchToMessageListPage!();
        window.switchToPersonalHomePage!(home);
        probe('personal-home.msg-back', { reason: 'ok', uid: home, key: 'ph-msg-back' });
      },
    });
  }

  function showMessagePane(id: string, bodyClass: string): HTMLElement | null {
    const isList = id === LIST.id;
    if (isList && !isMember()) {
      window.LmrSocialUser?.showLogin();
      return null;
    }
    const pane = byId(id);
    if (!pane) return null;
    const state = slide.state();
    const isSliding = document.body.classList.contains('lmr-message-sliding');
    // A page of this level is already at rest, so the pane is shown without a slide and the layer
    // isn't opened again.
    if (!isSliding && state.screen === (isList ? 'list' : 'sub')) {
      setShown(pane, true);
      markStep(pane);
      document.body.classList.add(bodyClass);
      if (!isList) pane.focus({ preventScroll: true });
      return pane;
    }

    markSliding(true);
    openMessageRoot();
    markStep(pane);
    // Tells a return to the list from a fresh opening. It must be read before the classes go and
    // before `state.screen` changes.
    const comesBack = state.screen === 'sub' || isSub();
    // Just the notifications leave now. The classes of the list and the thread stay until the
    // slide has settled, because `leaveThread` still has to find the thread's.
    hide([COMMENTS, LIKES]);
    dropClasses([COMMENTS, LIKES]);
    // `settle` leaves one class on the body, so a list beneath another pane is known by its offset
    // alone: -0.3 there, 1 when it is out of sight.
    const listShows = has(LIST) || state.list < 1;
    // A fresh list starts outside, from [0, 1, 1]. A return starts from the offsets last placed,
    // such as [-0.3, -0.3, 0].
    const from: Offsets = isList && !comesBack ? CLOSED : slide.offsets();
    // The list ends at [-0.3, 0, 1]. A thread opened over it ends at [-0.3, -0.3, 0]; one opened
    // straight from the page ends at [-0.3, 1, 0], with the list still outside on the right.
    const to: Offsets = isList ? [PAGE_SHIFT, 0, 1] : [PAGE_SHIFT, listShows ? PAGE_SHIFT : 1, 0];
    state.screen = isList ? 'list' : 'sub';
    slide.place(from);
    // A list that ends at 0 or -0.3 is seen during the slide and must be displayed; at 1 it can
    // stay hidden.
    if (to[1] <= 0) setShown(byId(LIST.id), true);
    setShown(pane, true);
    document.body.classList.add(bodyClass);
    // The conversations know what had it last.
    if (!isList) pane.focus({ preventScroll: true });
    // With reduced motion `settle` runs before this returns, otherwise when the slide ends. If a
    // newer slide takes over, only the newer one settles.
    slide.run(from, to, () => settle(id, bodyClass));
    return pane;
  }

  function settle(id: string, bodyClass: string): void {
    // Waits for the end of the slide, so the thread isn't cleaned up while it is still moving out.
    if (id !== THREAD.id) leaveThread();
    // The conversations stay beneath notifications, whose pane doesn't cover the way back.
    const keepsList = id === COMMENTS.id || id === LIKES.id;
    hide(PANES.filter(pane => pane.id !== id && !(keepsList && pane === LIST)));
    dropClasses(PANES);
    document.body.classList.add(bodyClass);
    markSliding(false);
  }

  function slideOut(): Promise<void> {
    // Goes first, as 'replaced', so that closing the layer isn't taken for Back from a thread.
    window.LmrLayers!.close(OVER_CONVERSATIONS, 'replaced');
    returnUid = 0;
    markSliding(true);
    if (slide.state().screen === 'list') setShown(byId(LIST.id), true);
    // Recorded at the start of the way out: a pane asked for from now on is not taken for one
    // already at rest.
    slide.state().screen = 'closed';
    return new Promise<void>(done => {
      const finish = () => {
        finishClose();
        done();
      };
      slide.run(slide.offsets(), CLOSED, finish, true);
    });
  }

  function finishClose(): void {
    // Comes before `clear`, so the panes are hidden while their transforms still hold them
    // outside. `clear` then puts the record back to closed for the next opening.
    hideMessagePanes();
    slide.clear();
    markSliding(false);
    root()?.classList.remove('is-open');
    document.body.classList.remove('lmr-message-open');
  }

  return {
    openMessageRoot,
    // Hides nothing itself: `LmrLayers` closes the layer through the `hide` it was opened with,
    // which is `slideOut`.
    closeMessageRoot: () => void window.LmrLayers!.close(MESSAGES, 'replaced'),
    showMessagePane,
    hideMessagePanes,
    isMessageSubPane: isSub,
    isMessageRootOpen: isOpen,
    pollUnread,
    updateUnreadBadge,
    getReturnUid: () => returnUid,
    setReturnUid(userId) {
      returnUid = userId;
    },
  };
}

export function installMessageRoot(): void {
  window.LmrSocialMessage = createMessageRoot();
  window.LmrSocialDoor?.register('social.message', window.LmrSocialMessage);
}
