export { CommentMentionsBar } from "./CommentMentionsBar.tsx";
export { DiscussionPostCard } from "./DiscussionPostCard.tsx";
export { PostCommentsButton } from "./PostCommentsButton.tsx";
export { PostViewsBadge } from "./PostViewsBadge.tsx";
export { PostViewTracker } from "./PostViewTracker.ts";
