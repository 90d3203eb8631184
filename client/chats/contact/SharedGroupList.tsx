import { useEffect } from "react";
import { conversationAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useViewer } from "../../conversations/display/viewer.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { ChevronRightGlyph, PeopleGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Card } from "../../look/surfaces/Card.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { sharedGroups } from "./sharedGroups.ts";

/** The groups that the user and this person both belong to. */
export function SharedGroupList({ userId }: { userId: string }) {
  const { contactPage } = useApp().do;
  const groups = useSlice(sharedGroups, (state) => state.sharedGroupsByUser[userId]);
  useEffect(() => void contactPage.loadSharedGroups(userId), [contactPage, userId]);
  return (
    <Card list heading="Общие группы" aria-label="Общие группы" aria-busy={!groups}>
      {!groups && (
        <EmptyState
          icon={PeopleGlyph}
          title="Собираем общие группы"
          text="Проверяем ваши общие разговоры и скоро покажем их здесь."
        />
      )}
      {groups?.length === 0 && (
        <EmptyState
          icon={PeopleGlyph}
          title="Пока без общих групп"
          text="Когда вы окажетесь в одной группе, она появится в этом разделе."
        />
      )}
      {groups?.map((group) => (
        <GroupRow key={group.id} group={group} />
      ))}
    </Card>
  );
}

function GroupRow({ group }: { group: ConversationSummary }) {
  const { opening } = useApp().do;
  const viewer = useViewer();
  const title = group.title || "Группа";
  const spaceTitle = group.space_title || viewer.spaces.find(({ id }) => id === group.space_id)?.title;
  return (
    <ListRow
      start={<Avatar kind="group" title={title} src={conversationAvatarSrc(group, viewer)} />}
      title={title}
      subtitle={spaceTitle || "Без пространства"}
      end={<ChevronRightGlyph size="small" />}
      onClick={() => void opening.openListConversation(group.id)}
    />
  );
}
