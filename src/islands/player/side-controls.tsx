/** Controls that are drawn beside their classic ones, which stay. A style rule keeps them from showing twice. */
import type { ComponentChild } from 'preact';
import { declareIsland } from '../../kernel/open-island';
import { press } from '../bridging';
import { createIsland, publishIsland } from '../island-frame';

interface Control {
  /** For the developer panel, where its owner has not named it. */
  label: string;
  /** The classic control that it stands behind. */
  after: string;
  /**
   * Off until its switch is set, as `defaultOn` is the opposite of this.
   */
  optIn?: boolean;
  /** Draws what was pushed last: one text, or a pair. */
  draw?(first: string, second: string): ComponentChild;
  /** Its buttons, by the name of their action in its bridge. One without a text shows what was pushed. */
  actions?: Record<string, [classic: string, text?: string]>;
}

const pair = (title: string, meta: string) => (
  <>
    <span>{title}</span>
    <span>{meta}</span>
  </>
);

/**
 * Each name is also the source of the other names: "Act" gives the id "act", the switch
 * "lmr-view-act", and "player-act-view" for both the element and the script. Renaming one here
 * changes all of these, and its lower-case form has to stay in the list of the island switches for
 * the rescue switch to reach it when nothing is stored.
 */
const CONTROLS: Record<string, Control> = {
  Act: {
    label: '播放页互动',
    after: 'full-btn-like',
    actions: {
      like: ['full-btn-like', '点赞'],
      fav: ['full-btn-favorite', '收藏'],
      share: ['full-btn-share', '分享'],
      download: ['full-btn-download', '下载'],
    },
  },
  Comment: {
    label: '播放页评论',
    after: 'full-btn-comment',
    optIn: true,
    actions: { openComments: ['full-btn-comment', '评论'] },
  },
  Cover: {
    label: '播放页封面',
    after: 'full-cover-art-large',
    optIn: true,
    // Before the first push the source is empty; undefined then leaves the attribute off.
    draw: source => <img src={source || undefined} alt="" />,
  },
  Title: { label: '播放页标题', after: 'full-player-title', draw: pair },
  Progress: {
    label: '播放页进度',
    after: 'full-time-current',
    optIn: true,
    draw: time => <span>{time || '0:00'}</span>,
  },
  Duration: { label: '播放页总时长', after: 'full-time-duration', draw: length => <span>{length}</span> },
  Loop: { label: '播放页循环', after: 'full-btn-loop', actions: { toggle: ['full-btn-loop'] } },
  Transport: {
    label: '播放页上一首下一首',
    after: 'full-btn-next',
    actions: { prev: ['full-btn-prev', '上一首'], next: ['full-btn-next', '下一首'] },
  },
  Mini: { label: '播放页迷你条', after: 'mini-title', draw: pair, actions: { play: ['mini-play', '播放'] } },
  Playlist: {
    label: '播放页列表',
    after: 'mini-playlist',
    optIn: true,
    actions: { openList: ['mini-playlist', '列表'] },
  },
};

/**
 * Gives the control's place right behind its classic one. A span that is already there is used
 * again, so asking twice doesn't add a second.
 */
function spanAfter(anchorId: string, id: string): HTMLElement | null {
  const known = document.getElementById(id);
  if (known) return known;
  const span = Object.assign(document.createElement('span'), { id, className: 'player-side-view' });
  // Null when the anchor is missing or stands in no parent; the new span is then dropped.
  return document.getElementById(anchorId)?.insertAdjacentElement('afterend', span) ? span : null;
}

export function installSideControls(): void {
  for (const [name, { label, after, optIn, draw, actions = {} }] of Object.entries(CONTROLS)) {
    const id = name.toLowerCase();
    const state = window.View!.record({ first: '', second: '' });
    // A push replaces both texts: after the pair "a", "b", a single "c" leaves "c" and an empty
    // second text.
    const set = (first = '', second = '') => void Object.assign(state, { first, second });
    const island = createIsland({
      id,
      optIn,
      place: () => spanAfter(after, `player-${id}-view`),
      // What `draw` gives comes first, then the buttons; "Mini" has both. The button of "Loop" has
      // no text of its own and shows the pushed one, or "循环" while that is empty.
      draw: () => (
        <>
          {draw?.(state.first, state.second)}
          {Object.values(actions).map(([classic, text]) => (
            <button key={classic} type="button" onClick={press(classic)}>
              {text ?? (state.first || '循环')}
            </button>
          ))}
        </>
      ),
    });
    declareIsland({ key: `lmr-view-${id}`, label, file: `player-${id}-view`, defaultOn: !optIn });
    // The bridge's actions press the same classic controls as the drawn buttons: `prev` of
    // "Transport" presses "full-btn-prev".
    const presses = Object.fromEntries(
      Object.entries(actions).map(([action, [classic]]) => [action, press(classic)]),
    );
    // The four setters are one function under different names, so `setSrc` on "Cover" and
    // `setText` elsewhere both fill the first text.
    publishIsland(name, island, { ...presses, setPair: set, setSrc: set, setLabel: set, setText: set });
  }
}
