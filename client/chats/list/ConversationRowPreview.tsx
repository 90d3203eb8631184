import { useMemo } from "react";
import { useDraftPreview } from "../../conversations/drafts/useDraftPreview.ts";
import { markdownPlainText } from "../../core/messageText/plainText.ts";
import type { ConversationSummary } from "../../records/conversation.ts";

interface ConversationRowPreviewProps {
  conversation: ConversationSummary;
  /** Describes a chat that has no last message. */
  fallbackMeta: string;
  /** Stands before the message in a row that has no line left for the author. */
  author: string;
}

/** Listens to the draft by itself, so that typing redraws this line and not the row. */
export function ConversationRowPreview({ conversation, fallbackMeta, author }: ConversationRowPreviewProps) {
  const draft = useDraftPreview(conversation.open_conversation_id || conversation.id);
  const source = conversation.last_message_preview;
  const lastMessage = useMemo(() => source && markdownPlainText(source), [source]);

  if (draft !== null) {
    return (
      <span className="chatRowPreview chatRowPreview-draft">
        <b>Черновик:</b> {draft}
      </span>
    );
  }
  return (
    <span className="chatRowPreview">
      {author && lastMessage ? `${author}: ${lastMessage}` : lastMessage || fallbackMeta}
    </span>
  );
}
