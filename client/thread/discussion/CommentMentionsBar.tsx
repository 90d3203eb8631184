import { CommentMentionsControl } from "../../core/commentMentions/CommentMentionsControl.tsx";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp } from "../../runtime/context.ts";
import "./discussion.css";

export function CommentMentionsBar({ chat }: { chat: ConversationSummary }) {
  const app = useApp();
  const target = chat.comment_mention_target;
  if (!target) return null;
  const open = () =>
    app.do.opening.openComments(target.parent_conversation_id, target.parent_message_id, target.comment_id);
  return (
    <div className="commentMentionsBar">
      <CommentMentionsControl conversation={chat} onOpenMention={open} />
    </div>
  );
}
