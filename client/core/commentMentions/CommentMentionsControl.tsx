import { Button } from "../../look/controls/Button.tsx";
import { MentionGlyph } from "../../look/icons/glyphs.ts";
import type { ConversationSummary } from "../../records/conversation.ts";

interface CommentMentionControlProps {
  conversation: Pick<ConversationSummary, "comment_mention_target" | "unread_comment_mentions_count">;
  onOpenMention(): void;
}

/** Leads to a comment that mentions the user, which the channel itself does not show. */
export function CommentMentionsControl({ conversation, onOpenMention }: CommentMentionControlProps) {
  if (!conversation.comment_mention_target) return null;
  return (
    <Button size="small" icon={MentionGlyph} onClick={onOpenMention}>
      Упоминания в комментариях · {conversation.unread_comment_mentions_count ?? 1}
    </Button>
  );
}
