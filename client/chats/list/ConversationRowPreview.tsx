import { useMemo } from "react";
import { useDraftPreview } from "../../conversations/drafts/useDraftPreview.ts";
import { failedSends } from "../../conversations/sending/outbox.ts";
import { messagePreviewText } from "../../core/messageText/messagePreviewRules.ts";
import { markdownPlainText } from "../../core/messageText/plainTextRules.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useSlice } from "../../runtime/context.ts";

interface ConversationRowPreviewProps {
  conversation: ConversationSummary;
  /** Describes a chat that has no last message. */
  fallbackMeta: string;
  /** Stands before the message in a row that has no line left for the author. */
  author: string;
}

/** Listens to the draft by itself, so that typing redraws this line and not the row. */
export function ConversationRowPreview({ conversation, fallbackMeta, author }: ConversationRowPreviewProps) {
  const chatId = conversation.open_conversation_id || conversation.id;
  const draft = useDraftPreview(chatId);
  const failed = useSlice(failedSends, ({ latest }) => latest[chatId]);
  const endsInFailure = failed && !(Date.parse(conversation.last_message_at ?? "") > Date.parse(failed.created_at));
  const source = endsInFailure ? messagePreviewText(failed) : conversation.last_message_preview;
  const lastMessage = useMemo(() => source && markdownPlainText(source), [source]);

  if (draft !== null || endsInFailure) {
    return (
      <span className="chatRowPreview chatRowPreview-draft">
        <b>{draft === null ? "Не отправлено:" : "Черновик:"}</b> {draft ?? lastMessage}
      </span>
    );
  }
  return (
    <span className="chatRowPreview">
      {author && lastMessage ? `${author}: ${lastMessage}` : lastMessage || fallbackMeta}
    </span>
  );
}
