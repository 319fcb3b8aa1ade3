/*
 * Hands runList the closing installers of the app: the behaviour log first, then lazy lists, the
 * hub, the WeChat guest handling and, last, the late islands.
 */
import { installHub } from '../content/hub-assembly';
import { installLazyLists } from '../content/lazy-lists';
import { installLateIslands } from '../islands/late-islands';
import { runList } from '../kernel/run-list';
import { installBehaviorLog } from '../kernel/telemetry/behavior-log';
import { installWechatGuestSilence } from '../native/account/wechat-guest-silence';

runList([installBehaviorLog, installLazyLists, installHub, installWechatGuestSilence, installLateIslands]);
