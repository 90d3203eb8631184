import { useEffect, useMemo, useRef, type MouseEvent } from "react";
import { followMarkdownTarget } from "../../content/markdown/followMarkdownTarget.ts";
import { messageMarkdownCache } from "../../content/markdown/messageMarkdown.ts";
import { openDiscussionState } from "../../conversations/discussions/openDiscussionState.ts";
import { ChevronRightGlyph } from "../../look/icons/glyphs.ts";
import type { Message } from "../../records/message.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { RowSetting } from "../message/messageContent.ts";
import { MessageBubble } from "../message/MessageRow.tsx";
import { ThreadActionsContext, useThreadInput } from "../threadInputs.ts";
import { renderMessageText, type ShownRow } from "../timeline/Timeline.ts";
import "./discussion.css";

interface DiscussionPostCardProps {
  discussionId: string;
  setting: RowSetting;
  /** The thread's own: the card may come after the comments, and must not push them from their place. */
  resizes: ResizeObserver;
}

const REACTION_TITLE = "Открыть реакции в канале";

/** The message that the open discussion is about. It is only read here: reacting and answering lead back to its chat. */
export function DiscussionPostCard({ discussionId, setting, resizes }: DiscussionPostCardProps) {
  const room = useRef<HTMLDivElement>(null);
  const post = useSlice(openDiscussionState, ({ shownDiscussion: shown }) =>
    shown?.entry.discussionId === discussionId ? shown.post : undefined,
  );
  useEffect(() => {
    const element = room.current;
    if (!element) return;
    resizes.observe(element);
    return () => resizes.unobserve(element);
  }, [resizes]);
  return (
    <div ref={room} className="discussionPostRoom">
      {post && <DiscussionPostPreview post={post} setting={setting} />}
    </div>
  );
}

function DiscussionPostPreview({
  post,
  setting: { currentUserId, assetToken },
}: {
  post: Message;
  setting: RowSetting;
}) {
  const app = useApp();
  const { onOpenMentionUser, onOpenMessageLink } = useThreadInput(ThreadActionsContext);
  const onReturn = () => void app.do.discussions.returnFromDiscussion();
  const conversationType = post.display_author ? "channel" : "group";
  const shown = useMemo(
    () => standaloneRow(post, renderMessageText(app.resource(messageMarkdownCache), post, [post])),
    [app, post],
  );
  const follow = ({ nativeEvent }: MouseEvent) => {
    if ((nativeEvent.target as Element).closest("[data-reaction]")) onReturn();
    else followMarkdownTarget(nativeEvent, { onOpenMentionUser, onOpenMessageLink, onOpenCitationSource: onReturn });
  };

  return (
    <aside className="bubble discussionPost" aria-label="Исходная публикация" onClick={follow}>
      <MessageBubble
        shown={shown}
        setting={{ conversationType, currentUserId, assetToken, selecting: false, reactionTitle: REACTION_TITLE }}
      />
      <button type="button" className="postComments" onClick={onReturn}>
        <span>{post.display_author ? "Посмотреть публикацию в канале" : "Посмотреть сообщение в группе"}</span>
        <ChevronRightGlyph />
      </button>
    </aside>
  );
}

/** Without what the rows of its own chat answer to: the sender's page, who reacted, a new try at a transcript. */
function standaloneRow(post: Message, text: ShownRow["text"]): ShownRow {
  const reactions = post.reactions?.map((reaction) => ({ ...reaction, users: [] }));
  const message = { ...post, sender_id: "", reactions, transcript_retry_eligible: false };
  return {
    key: post.id,
    text,
    replyPreview: post.reply_preview,
    row: {
      key: post.id,
      message,
      senderLabel: post.display_author?.label || post.sender_label || "Публикация",
      isOwn: false,
      showSender: true,
      position: "single",
      breakBefore: false,
      dayLabel: "",
      startsUnread: false,
    },
  };
}
