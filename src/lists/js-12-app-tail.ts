import { installHub } from '../content/hub-assembly';
import { installLazyLists } from '../content/lazy-lists';
import { installIslands } from '../islands/install-islands';
import { installViewRuntime } from '../islands/view-runtime';
import { installBehaviorLog } from '../kernel/behavior-log';
import { runList } from '../kernel/run-list';
import { installWechatGuestSilence } from '../native/wechat-guest-silence';

runList([
  installBehaviorLog,
  installLazyLists,
  installHub,
  installWechatGuestSilence,
  installViewRuntime,
  installIslands,
]);
