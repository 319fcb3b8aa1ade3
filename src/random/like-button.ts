/** The thumb beside the heart. It answers at once; the server follows with the newest tap. */

import { accountId, watchAccount } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { oncePageParsed } from '../kernel/once-page-parsed';
import { onAccountChange } from '../kernel/page-events';
import { flag, probe } from '../kernel/probe';
import { createCommits, type NotCommitted, superseded } from '../kernel/request/commit-newest';
import { encodeFields } from '../kernel/request/request';
import { idOf, type WorkTrack } from '../kernel/work';
import { onceSounding } from '../player-shell/core/once-sounding';
import type { PlayerCore } from '../player-shell/core/player-core';

declare module '../kernel/work' {
  interface WorkTrack {
    /** Absent until the server has told. */
    is_liked?: boolean;
  }
}

declare global {
  interface Window {
    LmrWorkLikeBtn?: {
      /** Takes the taps of its kind on the phone's own player page. */
      nativeKind(kind: string): boolean;
    };
  }
}

interface Liking {
  on: boolean;
  count: number;
}

interface LikeAnswer {
  success?: boolean;
  liked?: boolean | 0 | 1;
  like_count?: number;
  fav_count?: number;
  message?: string;
}

/**
 * Without a body the second argument is undefined and the request is a plain read; with one it is
 * a POST.
 */
const api = <T>(path: string, body?: URLSearchParams) =>
  window.LumoraNativeApp!.fetchJson<T>(path, body && { method: 'POST', body });

/** By account and work. */
async function post(key: string, { on }: Liking): Promise<LikeAnswer> {
  // Takes apart the key that `toggle` builds, "account:work".
  const [user, id] = key.split(':');
  // It has waited behind an earlier tap.
  if (Number(user) !== accountId()) throw new Error('account changed');
  const fields = encodeFields({ id, action: 'set', liked: Number(on) });
  const answer = await api<LikeAnswer>('api/work-like.php', fields);
  // Anything but a plain `true` is a refusal. Without a message the error's text is empty, and
  // `toggle` then shows its own.
  if (answer?.success !== true) throw new Error(answer?.message);
  return answer;
}

function paint(track: WorkTrack | null): void {
  // Not yet told and not liked look the same here: off.
  const on = Boolean(track?.is_liked);
  const button = neededElement('full-btn-like');
  button.classList.toggle('is-on', on);
  button.setAttribute('aria-pressed', String(on));
  const icon = button.querySelector('.lmr-i')!;
  icon.classList.toggle('lmr-i-like-on', on);
  icon.classList.toggle('lmr-i-like', !on);
  window.LumoraNativeApp?.setNativeActionChrome({ liked: on });
  // Comes before the checks below, which measure the badge that this call paints.
  window.LmrRandomActCount!.show(track?.like_count, track?.fav_count);
  if (!track) return;
  const [likeN, favN] = [track.like_count ?? 0, track.fav_count ?? 0];
  void window.LmrRandomChecks?.checkLikeKeys({ trackId: idOf(track), likeN, favN });
}

const report = (reason: string, fields: object) => probe('player.like', { reason, ...fields });

function bindLikeButton(core: PlayerCore): void {
  const commit = createCommits(post);
  /** What the server was asked last, and in whose name. */
  let question: { track: WorkTrack; user: number } | null = null;

  // The like is kept on the work itself, so an answer for a work that has been left is stored
  // without touching the button.
  function set(track: WorkTrack, { on, count }: Liking): void {
    track.is_liked = on;
    track.like_count = count;
    if (track === core.track) paint(track);
  }

  /** One question tells the thumb and both counts. */
  async function show(track: WorkTrack | null): Promise<void> {
    // Paints what is known at once, before any question, so the last work's thumb doesn't stay
    // during the wait.
    paint(track);
    const user = accountId();
    // The question stays in place after its answer, so the same work object isn't asked about
    // twice for one user.
    if (!track || !idOf(track) || (question?.track === track && question.user === user)) return;
    const mine = { track, user };
    // Remembered to notice, when the answer comes, whether a tap has changed either value
    // meanwhile.
    const { is_liked, fav_count } = track;
    question = mine;
    await onceSounding();
    // Another work or user took over before the question was sent, so it isn't sent at all.
    if (question !== mine) return;
    const path = `api/work-like-get.php?id=${encodeURIComponent(track.id)}`;
    const answer = await api<LikeAnswer>(path).catch(() => null);
    // The answer came too late: it belongs to a work or a user that is no longer asked about.
    if (question !== mine) return;
    if (answer?.success !== true) {
      // Forgets the failed question, so the next change to this work asks again.
      question = null;
      return;
    }
    // A key that was tapped meanwhile knows better.
    if (track.fav_count === fav_count) track.fav_count = answer.fav_count;
    // If `is_liked` was undefined at the start and a tap has made it true, the tap stays. The
    // repaint is still needed for the favourite count.
    if (track.is_liked === is_liked) set(track, { on: Boolean(answer.liked), count: answer.like_count ?? 0 });
    else paint(track);
  }

  async function toggle(): Promise<void> {
    const { track } = core;
    const trackId = idOf(track);
    if (!track || !trackId) return report('no-track', { via: 'click', key: 'lk-none' });
    // The state to go back to if the server refuses and the error brings no `held`.
    const before = { on: Boolean(track.is_liked), count: track.like_count ?? 0 };
    const sameAccount = watchAccount();
    // From 5 a like gives 6 and taking it back gives 5 again; a count of 0 never turns negative.
    const wish = { on: !before.on, count: Math.max(0, before.count + (before.on ? -1 : 1)) };
    const told = { trackId, gen: flag(wish.on) };
    // Painted before the request goes out, so the thumb doesn't wait for the network.
    set(track, wish);
    report('ok', { via: 'click', ...told, key: 'lk-click' });
    try {
      // With the account in the key, taps of two users on one work are kept apart, and `post` can
      // see whose tap it was.
      const answer = await commit(`${accountId()}:${trackId}`, wish, before);
      // A newer tap has taken over or the user has changed: this answer must not repaint the
      // thumb.
      if (answer === superseded || !sameAccount()) return;
      // The server's word replaces the guess. Without a count the reckoned one stays.
      const held = { on: Boolean(answer.liked), count: answer.like_count ?? wish.count };
      set(track, held);
      report(held.on ? 'on' : 'off', { ...told, liked: flag(held.on), likeN: held.count, key: 'lk-t' });
    } catch (error) {
      // The failed tap was another user's, so the new one sees neither the change back nor the
      // message.
      if (!sameAccount()) return;
      const { held, message } = error as NotCommitted<Liking>;
      set(track, held ?? before);
      report('fail', { ...told, err: message.slice(0, 80), key: 'lk-fail' });
      window.LumoraNativeApp!.overlayToast(message || '赞失败');
    }
  }

  core.on('trackchange', track => void show(track));
  neededElement('full-btn-like').addEventListener('click', () => void toggle());
  onAccountChange(() => {
    // Likes belong to the account, so they return to "not told". The question below carries the
    // new user and is therefore asked again.
    for (const track of core.queue) delete track.is_liked;
    void show(core.track);
  });
  window.LmrWorkLikeBtn = {
    // Tells the caller whether the tap was taken, without waiting for the server.
    nativeKind(kind) {
      if (kind === 'like') void toggle();
      return kind === 'like';
    },
  };
}

/** The player itself comes with the last script list. */
export function installLikeButton(): void {
  oncePageParsed(() => bindLikeButton(window.LmrPlayerCore!.getCore()));
}
