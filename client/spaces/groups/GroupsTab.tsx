import { useMemo, useState } from "react";
import { GroupExitDialog } from "../../chats/group/page/GroupExitDialog.tsx";
import { avatarKindOf, conversationAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { participantsCountLabel } from "../../conversations/display/conversationTexts.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, RowMenu } from "../../look/administration/RecordRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import {
  KeyGlyph,
  PeopleGlyph,
  PersonAddGlyph,
  PlusGlyph,
  ShieldGlyph,
  SpeechGlyph,
  TrashGlyph,
} from "../../look/icons/glyphs.ts";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { SpaceGroupEntry } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { matching } from "../members/memberRules.ts";
import { openSpacePicker } from "../members/openSpacePicker.ts";
import type { SpaceTab } from "../page/SpaceTab.ts";
import type { SpaceFacts } from "../page/useSpaceFacts.ts";
import { loadSpaceGroupsSection } from "../spaceLoading.ts";
import { openSpace } from "../spaceState.ts";
import { GroupAdminsDialog } from "./GroupAdminsDialog.tsx";
import { openSpaceGroupFromSettings, startSpaceGroupCreation } from "./groupOpeners.ts";
import {
  findGroupEntry,
  groupKind,
  groupOwnerName,
  groupSize,
  groupTitle,
  groupWords,
  orderedGroups,
  rightsOverGroup,
} from "./groupRules.ts";

type GroupQuestion = "admins" | "delete";

interface GroupRowProps {
  entry: SpaceGroupEntry;
  ownerName: string;
  facts: SpaceFacts;
  onAsk: (question: GroupQuestion) => void;
}

export const groupsTab: SpaceTab = {
  id: "groups",
  label: "Группы",
  Count: ({ snapshot }) => (snapshot?.groups ? orderedGroups(snapshot).length : "…"),
  load: {
    run: loadSpaceGroupsSection,
    waitingText: "Загрузка групп…",
    retryLabel: "Повторить загрузку групп",
    isHeld(app, spaceId) {
      const { spaceSnapshot: held } = app.slice(openSpace).get();
      return held?.space.id === spaceId && held.groups !== undefined;
    },
  },
  Section: GroupsSection,
};

function GroupsSection(facts: SpaceFacts) {
  const app = useApp();
  const { spaceId, snapshot, members, busy } = facts;
  const [query, setQuery] = useState("");
  const [asked, setAsked] = useState<{ question: GroupQuestion; id: string } | null>(null);
  const groups = useMemo(() => orderedGroups(snapshot), [snapshot]);
  const roster = useMemo(() => new Map(members.map((member) => [member.user_id, member])), [members]);
  const found = matching(groups, query, groupWords);
  const subject = asked && findGroupEntry(snapshot, asked.id);
  const dismiss = () => setAsked(null);
  return (
    <PageSection
      title="Группы"
      action={
        <Button icon={PlusGlyph} disabled={busy} onClick={() => startSpaceGroupCreation(app, spaceId)}>
          Создать группу
        </Button>
      }
    >
      <div className="card recordCard">
        <SearchField label="Поиск группы" placeholder="Поиск группы" value={query} onChange={setQuery} />
        <ul aria-label="Группы пространства">
          {found.map((entry) => (
            <GroupRow
              key={entry.conversation.id}
              entry={entry}
              ownerName={groupOwnerName(entry, roster)}
              facts={facts}
              onAsk={(question) => setAsked({ question, id: entry.conversation.id })}
            />
          ))}
        </ul>
        {groups.length === 0 ? (
          <EmptyState icon={PeopleGlyph} title="В этом пространстве пока нет групп." />
        ) : (
          found.length === 0 && <EmptyState title="Ничего не найдено." />
        )}
      </div>
      {subject && asked.question === "admins" && <GroupAdminsDialog entry={subject} facts={facts} onClose={dismiss} />}
      {subject && asked.question === "delete" && (
        <GroupExitDialog chat={subject.conversation} action="delete_for_all" onClose={dismiss} />
      )}
    </PageSection>
  );
}

function GroupRow({ entry, ownerName, facts, onAsk }: GroupRowProps) {
  const app = useApp();
  const { spaceActions } = app.do;
  const me = useUserFacts();
  const chat = entry.conversation;
  const title = groupTitle(entry);
  const may = rightsOverGroup(entry, facts);
  return (
    <RecordRow
      picture={
        <Avatar kind={avatarKindOf(chat, me)} title={title} src={conversationAvatarSrc(chat, me)} loading="lazy" />
      }
      title={title}
      lines={
        <>
          <small>
            {groupKind(entry)}
            {chat.has_external_members && " · Есть внешние участники"}
          </small>
          <small>{`${participantsCountLabel(groupSize(entry))} · владелец: ${ownerName}`}</small>
        </>
      }
      disabled={facts.busy}
      onOpen={() => openSpaceGroupFromSettings(app, facts.spaceId, entry)}
    >
      {Object.values(may).includes(true) && (
        <RowMenu label={`Действия группы ${title}`} disabled={facts.busy}>
          {may.takeOwnership && (
            <MenuItem icon={KeyGlyph} onSelect={() => void spaceActions.handleTakeSpaceGroupOwnership(chat.id)}>
              Стать владельцем
            </MenuItem>
          )}
          {may.join && (
            <MenuItem icon={SpeechGlyph} onSelect={() => void spaceActions.handleBecomeSpaceGroupAdmin(chat.id)}>
              Присоединиться к чату
            </MenuItem>
          )}
          {may.manageMembers && (
            <>
              <MenuItem icon={PersonAddGlyph} onSelect={() => openSpacePicker(app, facts.spaceId, chat.id)}>
                Добавить участников
              </MenuItem>
              <MenuItem icon={ShieldGlyph} onSelect={() => onAsk("admins")}>
                Админы группы
              </MenuItem>
            </>
          )}
          {may.deleteForAll && (
            <MenuItem icon={TrashGlyph} danger onSelect={() => onAsk("delete")}>
              {chat.type === "channel" ? "Удалить канал для всех" : "Удалить группу для всех"}
            </MenuItem>
          )}
        </RowMenu>
      )}
    </RecordRow>
  );
}
