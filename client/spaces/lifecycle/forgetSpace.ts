import { conversationList, unlistSpace } from "../../conversations/list/conversationList.ts";
import { returnContext, setWayBack } from "../../conversations/opening/returnContext.ts";
import { scopeTarget } from "../../conversations/spaceFolders/spaceFolders.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { shownSpaceId } from "../spaceState.ts";

/** For a space that the user no longer has: nothing leads to it any more, nor to its chats. */
export function forgetSpace(app: AppRuntime, spaceId: string): void {
  if (shownSpaceId(app) === spaceId) app.do.navigation.closeDetailsPanel();
  if (scopeTarget(app)?.spaceId === spaceId) app.do.navigation.turnList({ sidebarScope: null });
  if (app.slice(returnContext).get().spaceReturnContext?.spaceId === spaceId) setWayBack(app);
  unlistSpace(app, spaceId);
  for (const entry of app.slice(conversationList).get().conversations) {
    if (entry.space_id !== spaceId) continue;
    // The chat that a link opens outlives the space.
    if (entry.space_link_id) app.do.conversations.removeFromList(entry.id);
    else app.do.opening.removeConversationLocally(entry.id);
  }
}
