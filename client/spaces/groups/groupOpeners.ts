import { setWayBack } from "../../conversations/opening/returnContext.ts";
import type { SpaceGroupEntry } from "../../records/space.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

/** The chat, with a way back in its header; or, for a manager who is not in it, the group's page. */
export function openSpaceGroupFromSettings(app: AppRuntime, spaceId: string, entry: SpaceGroupEntry): void {
  const { id: conversationId, management_only } = entry.conversation;
  setWayBack(app, { spaceReturnContext: { spaceId, conversationId, tab: "groups" } });
  if (!management_only) return app.do.opening.openChatOrDiscussion({ conversationId });
  void app.do.groups.openGroupDetails(conversationId, { ...entry, members: entry.members ?? [] });
}

export function startSpaceGroupCreation(app: AppRuntime, spaceId: string): void {
  app.do.navigation.showInList({ sidebarScope: { kind: "space", id: spaceId } });
  app.do.groupCreation.startGroupCreation(false, { spaceId, tab: "groups" });
}
