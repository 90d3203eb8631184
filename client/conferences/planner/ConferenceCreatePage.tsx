import { useMemo } from "react";
import { conferences } from "../../calls/state/conferenceState.ts";
import { groupRights } from "../../chats/group/groupRights.ts";
import { conversationList, findConversation, spaceList } from "../../conversations/list/conversationList.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph } from "../../look/icons/glyphs.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { useOwnIdentity } from "../../session/useOwnIdentity.ts";
import { ConferencePlannerForm } from "./ConferencePlannerForm.tsx";
import type { PlannerChat, PlannerSetup } from "./PlannerSetup.ts";
import { usePlanningCapabilities } from "./usePlanningCapabilities.ts";

export function ConferenceCreatePage({ panel }: { panel: DetailsPanel<"conference-planner"> }) {
  const app = useApp();
  const { closeDetailsPanel } = app.do.navigation;
  const { displayName, photoSrc } = useOwnIdentity();
  const setup = usePlannerSetup(panel);
  usePlanningCapabilities();
  return (
    <ConferencePlannerForm
      setup={setup}
      organizer={displayName}
      organizerPhoto={photoSrc}
      header={(cancel) => (
        <header className="plannerHeader">
          <div>
            <h2>Новая конференция</h2>
            <p>Настройте встречу и пригласите участников.</p>
          </div>
          <IconButton icon={CloseGlyph} label="Закрыть создание конференции" disabled={!cancel} onClick={cancel} />
        </header>
      )}
      onSaved={(conference, entry) => void app.do.conferences.completeConferenceCreate(conference, panel, entry)}
      onCancel={closeDetailsPanel}
    />
  );
}

function usePlannerSetup({ chatId, scheduleInChat, spaceId, title }: DetailsPanel<"conference-planner">): PlannerSetup {
  const app = useApp();
  const capabilities = useSlice(conferences, (state) => state.planningCapabilities);
  const spaces = useSlice(spaceList, (state) => state.spaces);
  const chatsById = useSlice(conversationList, (state) => state.byId);
  const chats = useMemo(() => [...chatsById.values()].filter(isPlannable).map(plannerChat), [chatsById]);
  const chat = chatId ? findChat(chatId) : undefined;

  /** One that is not in the list may still be known from its conference. */
  function findChat(id: string) {
    const { list } = app.slice(conferences).get();
    return findConversation(app, id) ?? list.find((each) => each.chat_conversation?.id === id)?.chat_conversation;
  }

  return {
    capabilities,
    spaces,
    chats,
    chat: chatId
      ? {
          id: chatId,
          title: chat?.title || title || "Чат",
          spaceId: chat?.space_id || spaceId,
          canManageSettings: chat !== undefined && groupRights(chat).manageSettings,
        }
      : undefined,
    draft: { title, spaceId, startsLater: scheduleInChat },
  };
}

/** The server lets those plan in a chat who manage it. */
function isPlannable(chat: ConversationSummary): boolean {
  const isGroup = chat.type === "group" || chat.type === "channel";
  return isGroup && !chat.discussion && !chat.management_only && groupRights(chat).manageSettings;
}

function plannerChat({ id, title, space_id }: ConversationSummary): PlannerChat {
  return { id, title: title || "Чат", spaceId: space_id };
}
