import { lateRoom } from '../kernel/late-room';
import { runList } from '../kernel/run-list';
import { installPersonalHome } from '../personal-home/social-pages-entry';
import { installProfileCenter } from '../profile/profile-center';
import { installWechatEntry } from '../profile/wechat-entry';

/** What the script binds on the profile tab and in the login dialog. */
const load = lateRoom(
  'profile-pages',
  '.profile-home-row, .profile-name-row, .profile-avatar-stack, #userStatsCard, #loginWxBtn',
);

async function profilePages() {
  await load();
  return window.__lmrProfilePages!;
}

runList([
  installPersonalHome,
  () => installWechatEntry(profilePages),
  () => installProfileCenter(profilePages),
]);
