import { useMemo } from "react";
import { useConversation } from "../../../conversations/list/listViews.ts";
import type { DetailsPanel } from "../../../frame/navigation/navigationState.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import { useSlice } from "../../../runtime/context.ts";
import { contactBook } from "../../../session/contacts/contactBook.ts";
import { withContactName } from "../../../session/contacts/withContactName.ts";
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
  const contacts = useSlice(contactBook, (book) => book.contactsByUserId);
  const people = details?.members ?? NOBODY;
  const members = useMemo(() => people.map((member) => withContactName(member, contacts)), [people, contacts]);
  if (details?.conversation.id !== panel.conversationId) return null;

  const chat = listed ?? details.conversation;
  const memberCount = details.member_count ?? members.length;
  const group = { chat, members, memberCount, rights: groupRights(chat), busy };
  return panel.type === "group-details" ? <GroupDetailsPage group={group} /> : <AddMembersPage group={group} />;
}
