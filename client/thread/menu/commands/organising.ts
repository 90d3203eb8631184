import { PinGlyph, SelectGlyph, UnreadBubbleGlyph } from "../../../look/icons/glyphs.ts";
import { isKnownToServer, type MessageCommand, type MessageFacts } from "../messageFacts.ts";
// The marks on the rows show before the code of the selection's bar has come.
import "../../selection/selection.css";

export const pin: MessageCommand = {
  icon: PinGlyph,
  label: (facts) => (isPinned(facts) ? "Открепить" : "Закрепить"),
  isOffered: (facts) => isKnownToServer(facts) && (facts.message?.capabilities?.can_pin ?? true),
  run: (app, facts) =>
    app.do.messageActions.setMessagePinned(facts.threadConversationId, facts.messageId, !isPinned(facts)),
};

export const markUnread: MessageCommand = {
  icon: UnreadBubbleGlyph,
  label: () => "Пометить непрочитанным",
  isOffered: isKnownToServer,
  run: (app, { threadConversationId, messageId }) => app.do.reading.markChatUnread(threadConversationId, messageId),
};

export const select: MessageCommand = {
  icon: SelectGlyph,
  label: () => "Выбрать",
  isOffered: isKnownToServer,
  run: (app, { messageId }) => app.do.threadModes.toggleMessageSelection(messageId),
};

function isPinned({ activeConversation, messageId }: MessageFacts): boolean {
  return activeConversation?.pinned_messages?.some((pinned) => pinned.message_id === messageId) ?? false;
}
