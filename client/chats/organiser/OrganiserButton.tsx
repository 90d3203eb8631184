import { useEffect, useState } from "react";
import { isExternalServiceChat } from "../../conversations/display/serviceChats.ts";
import { spaceList } from "../../conversations/list/conversationList.ts";
import { openGroupChanges } from "../../conversations/mentions/mentionState.ts";
import { apiListConversationMembers } from "../../core/endpoints/groups.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { EnvelopeGlyph } from "../../look/icons/glyphs.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";

/** Shown in a group that has an organiser among its members. Mount it anew for another chat. */
export function OrganiserButton({ chat }: { chat: ConversationSummary }) {
  const app = useApp();
  const { id: conversationId, space_id: spaceId } = chat;
  const mayHaveOne = useSlice(spaceList, (list) => !isExternalServiceChat(chat, list));
  const revision = useSlice(openGroupChanges, (state) => state.groupDetailsRevision);
  const [virtualUserId, setVirtualUserId] = useState<string>();

  useEffect(() => {
    const login = currentLogin(app);
    if (!login || !mayHaveOne) return;
    apiListConversationMembers(login.accessToken, conversationId, { limit: 1, controllerKey: "event_organizer" }).then(
      ({ members }) => setVirtualUserId(members?.[0]?.user_id),
      (error: unknown) => console.warn("[organiser] not looked up", error),
    );
  }, [app, conversationId, mayHaveOne, revision]);

  if (!mayHaveOne || !virtualUserId) return null;
  return (
    <IconButton
      icon={EnvelopeGlyph}
      label="Открыть организатор мероприятия"
      onClick={() =>
        app.do.navigation.openDetailsPanel({ type: "event-organizer", conversationId, spaceId, virtualUserId })
      }
    />
  );
}
