import { installIslands } from '../islands/install-islands';
import { installViewRuntime } from '../islands/view-runtime';
import { installBehaviorLog } from '../kernel/behavior-log';
import { runList } from '../kernel/run-list';
import { installWechatGuestSilence } from '../native/wechat-guest-silence';

runList([installBehaviorLog, installWechatGuestSilence, installViewRuntime, installIslands]);
