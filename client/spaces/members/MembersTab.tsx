import { useMemo, useState } from "react";
import { VirtualRows } from "../../chats/details/VirtualRows.tsx";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, RowMenu } from "../../look/administration/RecordRow.tsx";
import { classNames } from "../../look/classNames.ts";
import { Button } from "../../look/controls/Button.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { PlusGlyph, ShieldGlyph, SparkleGlyph, TrashGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { SpaceMember } from "../../records/space.ts";
import { fullName } from "../../records/user.ts";
import { useApp } from "../../runtime/context.ts";
import type { SpaceTab } from "../page/SpaceTab.ts";
import type { SpaceFacts } from "../page/useSpaceFacts.ts";
import { FaceOf } from "./FaceOf.tsx";
import {
  byRoleAndName,
  isLeader,
  matching,
  memberWords,
  rightsOverSpaceMember,
  roleLine,
  spaceMemberName,
} from "./memberRules.ts";
import { openSpacePicker } from "./openSpacePicker.ts";
import "./MembersTab.css";

export const membersTab: SpaceTab = {
  id: "members",
  label: "Участники",
  Count: ({ members, roster }) => (roster.loaded ? members.length : "…"),
  Section: MembersSection,
};

function MembersSection(facts: SpaceFacts) {
  const app = useApp();
  const { spaceId, members, isManager, busy } = facts;
  const [query, setQuery] = useState("");
  const ordered = useMemo(() => byRoleAndName(members, spaceMemberName), [members]);
  const found = useMemo(() => matching(ordered, query, memberWords), [ordered, query]);
  return (
    <PageSection
      title="Участники"
      action={
        isManager && (
          <Button icon={PlusGlyph} disabled={busy} onClick={() => openSpacePicker(app, spaceId)}>
            Добавить
          </Button>
        )
      }
    >
      <div className="card recordCard spaceMembers">
        <SearchField
          label="Поиск участников пространства"
          placeholder="Имя или номер"
          value={query}
          onChange={setQuery}
        />
        <VirtualRows label="Участники пространства" items={found} keyOf={({ user_id }) => user_id}>
          {(member) => <MemberRow member={member} facts={facts} />}
        </VirtualRows>
        {found.length === 0 && <EmptyState title="Ничего не найдено." />}
      </div>
    </PageSection>
  );
}

function MemberRow({ member, facts }: { member: SpaceMember; facts: SpaceFacts }) {
  const { spaceActions } = useApp().do;
  const { user_id: id, user, role, is_support } = member;
  const name = spaceMemberName(member);
  const ownName = fullName(user);
  const isOwnRow = id === facts.userId;
  const may = rightsOverSpaceMember(member, facts);
  return (
    <RecordRow
      as="div"
      picture={<FaceOf name={name} user={user} />}
      title={
        <>
          <span>{name}</span>
          {is_support && <Chip variant="info">Поддержка</Chip>}
          {user?.is_virtual && <Chip icon={SparkleGlyph}>virtual</Chip>}
        </>
      }
      lines={ownName && ownName !== name && <small>{ownName}</small>}
      fact={
        <span className={classNames("memberRole", isLeader(role) && "memberRole-leads")}>
          {roleLine(role, isOwnRow)}
          {is_support && " · Поддержка"}
        </span>
      }
      disabled={facts.busy}
      onOpen={isOwnRow ? undefined : () => void spaceActions.openChatFromSpace(id, "members")}
    >
      {may.remove && (
        <RowMenu label={`Действия участника ${name}`} disabled={facts.busy}>
          {may.changeRole && (
            <MenuItem
              icon={ShieldGlyph}
              onSelect={() => void spaceActions.handleSetSpaceMemberRole(id, role === "admin" ? "member" : "admin")}
            >
              {role === "admin" ? "Снять админа" : "Назначить админом"}
            </MenuItem>
          )}
          <MenuItem icon={TrashGlyph} danger onSelect={() => void spaceActions.handleRemoveSpaceMember(id)}>
            Удалить
          </MenuItem>
        </RowMenu>
      )}
    </RecordRow>
  );
}
