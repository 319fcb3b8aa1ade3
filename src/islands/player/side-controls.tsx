/** Controls that are drawn beside their classic ones, which stay. A style rule keeps them from showing twice. */
import type { ComponentChild } from 'preact';
import { createIsland, press, publishIsland } from '../island-frame';

interface Control {
  /** The classic control that it stands behind. */
  after: string;
  optIn?: boolean;
  /** Draws what was pushed last: one text, or a pair. */
  draw(first: string, second: string): ComponentChild;
}

const button = (classic: string, text: string) => (
  <button key={classic} type="button" onClick={press(classic)}>
    {text}
  </button>
);
const buttons = (texts: Record<string, string>) => () =>
  Object.entries(texts).map(([classic, text]) => button(classic, text));
const pair = (title: string, meta: string) => (
  <>
    <span>{title}</span>
    <span>{meta}</span>
  </>
);

const CONTROLS: Record<string, Control> = {
  Act: {
    after: 'full-btn-like',
    draw: buttons({
      'full-btn-like': '点赞',
      'full-btn-favorite': '收藏',
      'full-btn-share': '分享',
      'full-btn-download': '下载',
    }),
  },
  Comment: { after: 'full-btn-comment', optIn: true, draw: buttons({ 'full-btn-comment': '评论' }) },
  Cover: {
    after: 'full-cover-art-large',
    optIn: true,
    draw: source => <img src={source || undefined} alt="" />,
  },
  Title: { after: 'full-player-title', draw: pair },
  Progress: { after: 'full-time-current', optIn: true, draw: time => <span>{time || '0:00'}</span> },
  Duration: { after: 'full-time-duration', draw: length => <span>{length}</span> },
  Loop: { after: 'full-btn-loop', draw: label => button('full-btn-loop', label || '循环') },
  Transport: {
    after: 'full-btn-next',
    draw: buttons({ 'full-btn-prev': '上一首', 'full-btn-next': '下一首' }),
  },
  Mini: { after: 'mini-title', draw: (title, meta) => [pair(title, meta), button('mini-play', '播放')] },
  Playlist: { after: 'mini-playlist', optIn: true, draw: buttons({ 'mini-playlist': '列表' }) },
};

function spanAfter(anchorId: string, id: string): HTMLElement | null {
  const known = document.getElementById(id);
  if (known) return known;
  const span = Object.assign(document.createElement('span'), { id, className: 'player-side-view' });
  return document.getElementById(anchorId)?.insertAdjacentElement('afterend', span) ? span : null;
}

export function installSideControls(): void {
  for (const [name, { after, optIn, draw }] of Object.entries(CONTROLS)) {
    const id = name.toLowerCase();
    const state = window.View!.record({ first: '', second: '' });
    const set = (first = '', second = '') => void Object.assign(state, { first, second });
    const island = createIsland({
      id,
      optIn,
      place: () => spanAfter(after, `player-${id}-view`),
      draw: () => draw(state.first, state.second),
    });
    publishIsland(name, island, { setPair: set, setSrc: set, setLabel: set, setText: set });
  }
}
