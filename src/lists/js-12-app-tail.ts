import { installHub } from '../content/hub-assembly';
import { installLazyLists } from '../content/lazy-lists';
import { installIslands } from '../islands/install-islands';
import { installViewRuntime } from '../islands/view-runtime';
import { runList } from '../kernel/run-list';
import { installBehaviorLog } from '../kernel/telemetry/behavior-log';
import { installWechatGuestSilence } from '../native/account/wechat-guest-silence';

runList([
  installBehaviorLog,
  installLazyLists,
  installHub,
  installWechatGuestSilence,
  installViewRuntime,
  installIslands,
]);
