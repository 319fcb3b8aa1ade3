/*
 * Hands runList the message screens: the thread first, then the conversation list and the
 * notification pages.
 */
import { runList } from '../kernel/run-list';
import { installThread } from '../message-detail/thread';
import { installConversationList } from '../messages/conversation-list';
import { installNotificationPages } from '../messages/notification-pages';

runList([installThread, installConversationList, installNotificationPages]);
