import { openConversation } from "../conversations/history/openConversation.ts";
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
    onOpenMentionUser: (userId) => userId !== app.account?.userId && app.do.opening.openDirectChat(userId),
    onOpenMessageSender: (userId) => app.do.contactPage.openMessageSenderContact(userId),

    onMarkReadUpTo: (messageId) => app.do.reading.markConversationRead(open.get().activeConversationId, messageId),
    onMarkMentionsRead: (messageIds) => app.do.reading.markChatMentionsRead(messageIds),
    onReactionNotificationsVisible: (ids) => app.do.reading.claimReactionNotifications(ids),
    onReactionAnimationsPlayed: (ids) => app.do.reading.acknowledgeReactionAnimations(ids),

    onReplySelect: (messageId) => app.do.drafts.selectReplyTarget(messageId),
    onQuote: (text, messageId) => app.do.drafts.insertQuote(text, messageId),
    onBeginEditingMessage: (message) => app.do.drafts.startMessageEdit(message),
    onResendFailedMessage: (messageId) => app.do.sending.resendFailedMessage(messageId),
    onToggleReaction: (messageId, emoji) => app.do.messageActions.toggleMessageReaction(messageId, emoji),
    onCopyMessageLink: (message) => app.do.messageActions.copyMessageLink(message),
    onReportMessage: ({ id, sender_is_virtual }) =>
      app.do.safety.openReportDialog({ targetType: "message", targetId: id, targetIsAI: Boolean(sender_is_virtual) }),
    onDeleteForMe: (messageId) => app.do.messageActions.deleteMessageForMe(messageId),
    onDeleteForAll: (messageId) => app.do.messageActions.deleteOpenChatMessageForAll(messageId),
  };
}
