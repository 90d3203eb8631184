import type { ComponentType } from "react";
import { ConversationPollList } from "../../polls/ConversationPollList.tsx";
import { usePollCount } from "../../polls/usePollCount.ts";
import { SharedContentCount, SharedContentPanel } from "../../shared/SharedContentPanel.tsx";
import type { SharedTab } from "../../shared/collectSharedContent.ts";
import type { GroupFacts } from "./GroupFacts.ts";
import { MembersTab } from "./MembersTab.tsx";

export interface GroupTab {
  readonly id: string;
  readonly label: string;
  /** Drawn above the label. A view, so that it may load its number itself. */
  readonly Count: ComponentType<{ group: GroupFacts }>;
  readonly Panel: ComponentType<{ group: GroupFacts }>;
}

function sharedTab(id: SharedTab, label: string, emptyText: string) {
  return {
    id,
    label,
    Count: () => <SharedContentCount tab={id} />,
    Panel: () => <SharedContentPanel tab={id} emptyText={emptyText} />,
  };
}

function PollsTab({ group }: { group: GroupFacts }) {
  return <ConversationPollList conversationId={group.chat.id} />;
}

function PollsCount({ group }: { group: GroupFacts }) {
  return usePollCount(group.chat.id);
}

/** The tabs of a group's or channel's page, in their order. The page opens on the first. */
export const GROUP_TABS: readonly [GroupTab, ...GroupTab[]] = [
  { id: "members", label: "Участники", Count: ({ group }) => group.memberCount, Panel: MembersTab },
  sharedTab("media", "Медиа", "Фото, видео, GIF и стикеры из этой группы будут собраны здесь."),
  sharedTab("files", "Файлы", "Файлы из переписки этой группы появятся в этом разделе."),
  { id: "polls", label: "Опросы", Count: PollsCount, Panel: PollsTab },
  sharedTab("links", "Ссылки", "Ссылки из сообщений этой группы появятся здесь."),
];
