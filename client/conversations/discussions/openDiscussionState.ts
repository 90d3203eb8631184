import type { ListPart } from "../../frame/navigation/navigationState.ts";
import type { Message } from "../../records/message.ts";
import { defineSlice } from "../../runtime/slice.ts";
import type { ThreadViewport } from "../history/openConversation.ts";

/** Where a discussion was opened from. The browser's history keeps it, so it is plain data. */
export interface DiscussionEntry {
  readonly discussionId: string;
  readonly parentChannelId: string;
  readonly sourcePostId: string;
  /** Of the post's row, when that was on screen. */
  readonly parentViewport: ThreadViewport | null;
  readonly parentSidebar: ListPart;
}

/** The discussion's own record is where every chat's is: `findConversation` gives it. */
export const openDiscussionState = defineSlice("openDiscussion", "account", () => ({
  /** A listed thread opens at once, and its post follows. */
  shownDiscussion: null as { readonly entry: DiscussionEntry; readonly post?: Message } | null,
}));
