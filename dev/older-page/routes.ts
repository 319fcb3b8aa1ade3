import { Reply } from '../server/exchange';
import { TYPES } from '../server/file-types';
import type { Server } from '../server/server';
import { sitePage } from '../server/site-page';

/** What older pages of the site have in their markup, and today's page has no more. */
const OLDER_PARTS = `
  <p id="top-subtitle"></p>
  <button id="btn-discover-all-works">全部作品</button>
  <button id="btn-discover-categories">体裁</button>
  <button id="btn-profile-history-guest">播放历史</button>`;
const CLOSE = '<button id="mini-queue-close"><img id="mini-queue-close-icon" alt="关闭"></button>';
const LINKS = '<a id="loginGoSms" href="#">手机号登录</a><a id="loginGoPassword" href="#">密码登录</a>';

/** Plays by the older names, and shows what they tell. */
const SCRIPT = `<script>
  addEventListener('load', () => {
    const bar = document.getElementById('older-player');
    const say = (name, text) => (bar.dataset[name] = text);
    const audio = document.getElementById('audio-el');
    const core = LmrAudioPlayer.create(audio, {
      onTrackChange: track => say('title', track ? track.title : ''),
      onPlayState: playing => say('playing', String(playing)),
      onTimeUpdate: () => say('time', LmrAudioPlayer.formatTime(LmrPlayerApi.readClock().currentTime)),
    });
    const queue = LmrQueueManager.create(core);
    const works = [{ id: 12, title: '第一首' }, { id: 13, title: '第二首' }];
    bar.onclick = () => queue.playWorkInList(works, '13');
  });
</script>`;

/** older-page: the app's page as the site's older ones have it, with a player bar of their own. */
export function olderPageRoutes({ on, dist }: Server): void {
  on.get('older-page', async exchange => {
    const page = await sitePage(dist, { ...exchange, headers: {}, path: 'index.html' });
    if (!page) return null;
    const text = Buffer.from(page.body as Uint8Array).toString('utf8');
    const older = text
      .replace(/<div id="mini-queue-pager".*?<\/div>\s*<\/div>/s, `<div id="mini-queue-list"></div>${CLOSE}`)
      .replace(/<div id="loginTabs".*?<\/div>/s, LINKS)
      .replace(/<body.*?>/, body => `${body}${OLDER_PARTS}`)
      .replace('</body>', `<button id="older-player">播放</button>${SCRIPT}</body>`);
    return new Reply(older, { type: TYPES['.html'] });
  });
}
