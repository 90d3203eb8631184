import { useEffect, useMemo, useState } from "react";
import { isExternalServiceChat } from "../../conversations/display/serviceChats.ts";
import { spaceList } from "../../conversations/list/conversationList.ts";
import { openGroupChanges } from "../../conversations/mentions/mentionState.ts";
import { apiListConversationMembers } from "../../core/endpoints/startReads.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { EnvelopeGlyph } from "../../look/icons/firstGlyphs.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { afterPaint } from "../../runtime/afterPaint.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { organiserInMenu } from "./organiserInMenu.ts";

/** Shown in a group that has an organiser among its members. Mount it anew for another chat. */
export function OrganiserButton({ chat }: { chat: ConversationSummary }) {
  const app = useApp();
  const { id: conversationId, space_id: spaceId } = chat;
  const mayHaveOne = useSlice(spaceList, (list) => !isExternalServiceChat(chat, list));
  const revision = useSlice(openGroupChanges, (state) => state.groupDetailsRevision);
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  const [virtualUserId, setVirtualUserId] = useState<string>();

  useEffect(() => {
    const login = currentLogin(app);
    if (!login || !mayHaveOne) return;
    const lookUp = async () => {
      await afterPaint();
      if (!login.isCurrent()) return;
      const query = { limit: 1, controllerKey: "event_organizer" };
      const { members } = await apiListConversationMembers(login.accessToken, conversationId, query);
      setVirtualUserId(members?.[0]?.user_id);
    };
    lookUp().catch((error: unknown) => console.warn("[organiser] not looked up", error));
  }, [app, conversationId, mayHaveOne, revision]);

  const page = useMemo(
    () => mayHaveOne && virtualUserId && ({ type: "event-organizer", conversationId, spaceId, virtualUserId } as const),
    [mayHaveOne, conversationId, spaceId, virtualUserId],
  );
  // One more button would leave a phone a single word of the title.
  useEffect(() => {
    if (!page || !isPhone) return;
    const menu = app.slice(organiserInMenu);
    menu.set({ page });
    return () => menu.set({ page: null });
  }, [app, page, isPhone]);

  if (!page || isPhone) return null;
  return (
    <IconButton
      icon={EnvelopeGlyph}
      label="Открыть организатор мероприятия"
      onClick={() => app.do.navigation.openDetailsPanel(page)}
    />
  );
}
