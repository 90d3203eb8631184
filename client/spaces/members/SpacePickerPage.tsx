import { isPublicSpaceGroup } from "../../chats/group/groupRights.ts";
import { ASK_FOR_ANYBODY, ASK_FOR_SPACE_MEMBER, MemberPickerPage } from "../../chats/picker/MemberPickerPage.tsx";
import { usePickerCandidates } from "../../chats/picker/usePickerCandidates.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import type { SpaceSettingsTab } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { findGroupEntry } from "../groups/groupRules.ts";
import { useGroupMembers } from "../groups/useGroupMembers.ts";
import { useSpaceFacts, type SpaceFacts } from "../page/useSpaceFacts.ts";

export function SpacePickerPage({ panel }: { panel: DetailsPanel<"space-add-members" | "space-group-add-members"> }) {
  const facts = useSpaceFacts(panel.spaceId);
  return "conversationId" in panel ? (
    <GroupPicker facts={facts} conversationId={panel.conversationId} />
  ) : (
    <SpacePicker facts={facts} />
  );
}

function SpacePicker({ facts }: { facts: SpaceFacts }) {
  const picker = usePickerCandidates(undefined);
  return (
    <MemberPickerPage
      {...picker}
      {...usePickerFrame(facts, "members")}
      memberIds={new Set(facts.members.map(({ user_id }) => user_id))}
      subtitle={facts.space.title}
      hint="Отметьте участников, которых хотите добавить в пространство."
      numbersFor="space"
      emptyDescription={ASK_FOR_ANYBODY}
    />
  );
}

function GroupPicker({ facts, conversationId }: { facts: SpaceFacts; conversationId: string }) {
  const picker = usePickerCandidates(facts.spaceId);
  const entry = findGroupEntry(facts.snapshot, conversationId);
  const { members, error, retry } = useGroupMembers(facts, entry);
  // The people of the space are in a public group by themselves.
  const onlyAgents = entry !== undefined && isPublicSpaceGroup(entry.conversation);
  return (
    <MemberPickerPage
      {...picker}
      {...usePickerFrame(facts, "groups")}
      rosterStatus={members ? picker.rosterStatus : { ...picker.rosterStatus, loading: !error, error, retry }}
      candidates={picker.candidates.filter(({ source }) => members && (!onlyAgents || source === "space-agent"))}
      memberIds={new Set(members?.map(({ user_id }) => user_id))}
      subtitle={entry?.conversation.title || "Группа пространства"}
      numbersFor={onlyAgents ? null : "group"}
      emptyDescription={ASK_FOR_SPACE_MEMBER}
    />
  );
}

function usePickerFrame({ spaceId, busy }: SpaceFacts, tab: SpaceSettingsTab) {
  const app = useApp();
  return {
    title: "Добавить участников",
    confirmLabel: "Добавить выбранных",
    emptyTitle: "Некого добавить",
    busy,
    onBack: () => app.do.spaces.openSpaceSettings(spaceId, tab),
    onConfirm: () => void app.do.spaceActions.addPickedMembers(),
  };
}
