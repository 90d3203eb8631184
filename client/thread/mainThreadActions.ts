import { externalServiceTarget } from "../conversations/display/serviceChats.ts";
import { userFactsOf } from "../conversations/display/userFacts.ts";
import { openConversation } from "../conversations/history/openConversation.ts";
import { findConversation } from "../conversations/list/conversationList.ts";
import { announce } from "../runtime/announce.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import type { ThreadActions } from "./threadInputs.ts";

export function mainThreadActions(app: AppRuntime): ThreadActions {
  const open = app.slice(openConversation);

  return {
    onRetryRefresh: () => app.do.history.reloadConversationHistory(),
    onLoadOlderMessages: () => app.do.paging.loadOlderMessages(),
    onLoadNewerMessages: () => app.do.paging.loadNewerMessages(),
    onJumpToBottom: () => app.do.history.jumpToBottom(),
    onOpenMessageReference: (messageId) => app.do.history.focusMessage(messageId),
    onFocusMessageHandled: () => app.do.history.acknowledgeFocusMessage(),
    onOpenMessageLink: (link) => app.do.opening.openMessageLink(link),
    onOpenMentionUser: (userId, sourceMessageId) => app.do.returns.openDirectChatFromHere(userId, { sourceMessageId }),
    onOpenMessageSender(userId, messageId) {
      const chat = findConversation(app, open.get().activeConversationId);
      const service = chat && externalServiceTarget(chat, userFactsOf(app));
      // A customer who got to the operator's own page would write past the queue.
      if (service) announce(app, "serviceProfileWanted", { spaceId: service.spaceId });
      else app.do.contactPage.openMessageSenderContact(userId, messageId);
    },

    onMarkReadUpTo: (messageId) => app.do.reading.markConversationRead(open.get().activeConversationId, messageId),
    onMarkMentionsRead: (messageIds) => app.do.reading.markChatMentionsRead(messageIds),
    onReactionNotificationsVisible: (ids) => app.do.reading.claimReactionNotifications(ids),
    onReactionAnimationsPlayed: (ids) => app.do.reading.acknowledgeReactionAnimations(ids),

    onResendFailedMessage: (messageId) => app.do.sending.resendFailedMessage(messageId),
    onToggleReaction: (messageId, emoji) =>
      app.do.messageActions.toggleMessageReaction(open.get().activeConversationId, messageId, emoji),
  };
}
