import { useConversation } from "../../../conversations/list/listViews.ts";
import type { DetailsPanel } from "../../../frame/navigation/navigationState.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import { useSlice } from "../../../runtime/context.ts";
import { groupRights } from "../groupRights.ts";
import { groupDetailsState } from "../groupState.ts";
import { AddMembersPage } from "./AddMembersPage.tsx";
import { GroupDetailsPage } from "./GroupDetailsPage.tsx";
import type { GroupFacts } from "./GroupFacts.ts";

const NOBODY: GroupFacts["members"] = [];

/** The two pages of a group whose details have been loaded. */
export function GroupPage({ panel }: { panel: DetailsPanel<"group-details" | "group-add-members"> }) {
  const details = useSlice(groupDetailsState, (state) => state.groupDetails);
  const listed = useConversation(panel.conversationId);
  const busy = useSlice(statusLine, (line) => line.busy);
  if (details?.conversation.id !== panel.conversationId) return null;

  const chat = listed ?? details.conversation;
  const { members = NOBODY, member_count: memberCount = members.length } = details;
  const group = { chat, members, memberCount, rights: groupRights(chat), busy };
  return panel.type === "group-details" ? <GroupDetailsPage group={group} /> : <AddMembersPage group={group} />;
}
