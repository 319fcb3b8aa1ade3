import { runList } from '../kernel/run-list';
import { installPersonalHome } from '../moments/moments-entry';
import { installProfileCenter } from '../profile/profile-center';
import { installWechatLogin } from '../profile/wechat-login';
import { installReleasePromotion } from '../updates/settings/release-promotion';

runList([installPersonalHome, installWechatLogin, installProfileCenter, installReleasePromotion]);
