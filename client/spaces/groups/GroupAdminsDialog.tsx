import { useMemo, useState } from "react";
import { VirtualRows } from "../../chats/details/VirtualRows.tsx";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { RecordRow } from "../../look/administration/RecordRow.tsx";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { GroupMember } from "../../records/conversation.ts";
import type { SpaceGroupEntry } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { byRoleAndName, matching, roleLine } from "../members/memberRules.ts";
import type { SpaceFacts } from "../page/useSpaceFacts.ts";
import { groupMemberName } from "./groupRules.ts";
import { useGroupMembers } from "./useGroupMembers.ts";
import "./GroupAdminsDialog.css";

interface GroupAdminsDialogProps {
  entry: SpaceGroupEntry;
  facts: SpaceFacts;
  onClose: () => void;
}

export function GroupAdminsDialog({ entry, facts, onClose }: GroupAdminsDialogProps) {
  const app = useApp();
  const me = useUserFacts();
  const [query, setQuery] = useState("");
  const { members, error, retry } = useGroupMembers(facts, entry);
  const ordered = useMemo(() => byRoleAndName(members ?? [], groupMemberName), [members]);
  const found = matching(ordered, query, (member) => [
    member.display_name,
    member.first_name,
    member.last_name,
    member.phone_hint,
    member.user_id,
  ]);

  function toggleRole({ user_id, role }: GroupMember) {
    const wanted = role === "admin" ? "member" : "admin";
    void app.do.spaceActions.handleSetSpaceGroupMemberRole(entry.conversation.id, user_id, wanted);
  }

  return (
    <Dialog title="Админы группы" closeLabel="Закрыть" className="groupAdmins" wide onClose={onClose}>
      <div className="groupAdminsTop">
        <SearchField label="Поиск участника" placeholder="Поиск участника" value={query} onChange={setQuery} />
        {(error || !members) && <SectionStatus waitingText="Загрузка участников…" error={error} onRetry={retry} />}
      </div>
      <VirtualRows label="Участники группы" items={found} keyOf={({ user_id }) => user_id}>
        {(member) => (
          <RecordRow
            as="div"
            picture={<Avatar kind="dm" title={groupMemberName(member)} src={userAvatarSrc(member, me)} />}
            title={groupMemberName(member)}
            lines={
              <small>
                {roleLine(
                  member.role,
                  member.user_id === facts.userId,
                  member.is_external ? "Внешний" : member.phone_hint || undefined,
                )}
              </small>
            }
          >
            {member.role !== "owner" && !member.is_external && (
              <Button
                size="small"
                variant={member.role === "admin" ? "quiet" : undefined}
                disabled={facts.busy}
                onClick={() => toggleRole(member)}
              >
                {member.role === "admin" ? "Снять админа" : "Назначить админом"}
              </Button>
            )}
          </RecordRow>
        )}
      </VirtualRows>
      {members && found.length === 0 && <EmptyState title="Ничего не найдено." />}
    </Dialog>
  );
}
