import { useState } from "react";
import { useGroupPermissions } from "../../../core/permissions/useGroupPermissions.ts";
import type { GroupMember } from "../../../records/conversation.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { sessionState } from "../../../session/sessionState.ts";
import { ASK_FOR_ANYBODY, ASK_FOR_SPACE_MEMBER, MemberPickerPage } from "../../picker/MemberPickerPage.tsx";
import { usePickerCandidates, type PickerCandidates } from "../../picker/usePickerCandidates.ts";
import { isPublicSpaceGroup } from "../groupRights.ts";
import type { GroupFacts } from "./GroupFacts.ts";

export function AddMembersPage({ group }: { group: GroupFacts }) {
  const app = useApp();
  const { chat, busy } = group;
  const picker = usePickerCandidates(chat.space_id);
  const memberIds = new Set(useAllMembers(group, picker.rosterStatus).map(({ user_id }) => user_id));
  // The people of the space are in a public group by themselves.
  const onlyAgents = isPublicSpaceGroup(chat);

  return (
    <MemberPickerPage
      {...picker}
      candidates={picker.candidates.filter(({ source }) => !onlyAgents || source === "space-agent")}
      memberIds={memberIds}
      title="Добавить участников"
      subtitle={chat.title || "Группа"}
      numbersFor={onlyAgents ? null : "group"}
      busy={busy}
      confirmLabel="Добавить выбранных"
      emptyTitle="Некого добавить"
      emptyDescription={onlyAgents ? ASK_FOR_SPACE_MEMBER : ASK_FOR_ANYBODY}
      onBack={() => app.do.navigation.openDetailsPanel({ type: "group-details", conversationId: chat.id })}
      onConfirm={() => void app.do.groupActions.addGroupMembers()}
    />
  );
}

/** Where the details name only some of the members, the space may know the rest. */
function useAllMembers({ chat, members, memberCount }: GroupFacts, space: PickerCandidates["rosterStatus"]) {
  const [more, setMore] = useState<readonly GroupMember[]>([]);
  const { roster, permissionKey } = space;
  const target = roster && { spaceId: roster.space.id, role: roster.current_user_role };
  useGroupPermissions({
    session: useSlice(sessionState, ({ session }) => session),
    permissionKey,
    target: target && members.length < memberCount ? { ...target, conversationId: chat.id, joined: true } : null,
    apply: (details) => setMore(details.members ?? []),
    discard: () => setMore([]),
  });
  return [...members, ...more];
}
