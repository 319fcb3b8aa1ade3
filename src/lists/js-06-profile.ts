import { runList } from '../kernel/run-list';
import { installProfileCenter } from '../profile/profile-center';
import { installWechatLogin } from '../profile/wechat-login';

runList([installWechatLogin, installProfileCenter]);
