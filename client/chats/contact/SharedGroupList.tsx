import {
  avatarKindOf,
  conversationAvatarSrc,
  spaceAvatarSrc,
} from "../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { ChevronRightGlyph, PeopleGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp } from "../../runtime/context.ts";

/** The groups that the user and this person both belong to; none until they have been loaded. */
export function SharedGroupList({ userId, groups }: { userId: string; groups?: readonly ConversationSummary[] }) {
  if (groups?.length) return groups.map((group) => <GroupRow key={group.id} userId={userId} group={group} />);
  return groups ? (
    <EmptyState
      icon={PeopleGlyph}
      title="Пока без общих групп"
      text="Когда вы окажетесь в одной группе, она появится в этом разделе."
    />
  ) : (
    <EmptyState
      icon={PeopleGlyph}
      title="Собираем общие группы"
      text="Проверяем ваши общие разговоры и скоро покажем их здесь."
    />
  );
}

function GroupRow({ userId, group }: { userId: string; group: ConversationSummary }) {
  const { contactPage } = useApp().do;
  const me = useUserFacts();
  const title = group.title || "Группа";
  const spaceTitle = group.space_title || me.spaces.find(({ id }) => id === group.space_id)?.title;
  return (
    <ListRow
      className="sharedGroupRow"
      start={<Avatar kind={avatarKindOf(group, me)} title={title} src={conversationAvatarSrc(group, me)} />}
      title={title}
      subtitle={
        <>
          {spaceTitle && <Avatar kind="space" title={spaceTitle} src={spaceAvatarSrc(group, me)} />}
          {spaceTitle || "Без пространства"}
        </>
      }
      end={<ChevronRightGlyph size="small" />}
      onClick={() => contactPage.openSharedGroupFromContact(userId, group.id)}
    />
  );
}
