import type { ComponentType, ReactNode } from "react";
import { lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { lazyView } from "../../frame/layout/lazyView.tsx";
import { isConfirmedMessage } from "../../records/message.ts";
import type { MessageContent } from "../message/messageContent.ts";

type Views = typeof import("./discussionViews.ts");

export const DiscussionPostCard = part((views) => views.DiscussionPostCard);
export const PostViewTracker = part((views) => views.PostViewTracker);
export const CommentMentionsBar = part((views) => views.CommentMentionsBar);

export const postViews: MessageContent = {
  place: "inFoot",
  shows: (message, { conversationType }) => conversationType === "channel" && isConfirmedMessage(message),
  View: part((views) => views.PostViewsBadge),
};

export const postComments: MessageContent = {
  place: "belowFoot",
  shows: (message, { commentsEnabled, conversationType }) =>
    Boolean(commentsEnabled && (conversationType === "channel" || message.discussion?.comment_count)) &&
    isConfirmedMessage(message),
  View: part((views) => views.PostCommentsButton, <div className="postComments" />),
};

/** One chunk for them all. */
function part<Props extends object>(pick: (views: Views) => ComponentType<Props>, placeholder?: ReactNode) {
  return lazyView(async () => pick(await import("./discussionViews.ts")), placeholder, lineFailure);
}
