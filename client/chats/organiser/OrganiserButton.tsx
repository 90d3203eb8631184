import { useEffect, useMemo } from "react";
import { openGroupChanges } from "../../conversations/events/conversationActivity.ts";
import { apiListConversationMembers } from "../../core/endpoints/conversations.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { EnvelopeGlyph } from "../../look/icons/glyphs.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { afterPaint } from "../../runtime/afterPaint.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentLogin } from "../../session/login.ts";
import { organiserInMenu } from "./organiserInMenu.ts";

/** What was found in each chat, and how the chat stood then: asking again at every opening would cost time. */
const organisers = defineSlice("organisers", "account", () => ({
  byChat: {} as Readonly<Record<string, { stamp: string; userId?: string } | undefined>>,
}));

/** Only who manages a group may open its event. */
function mayOpenEvent({ type, role, space_id, peer_is_virtual }: ConversationSummary): boolean {
  if (type === "dm") return Boolean(space_id && peer_is_virtual);
  return type === "group" && (role === "owner" || role === "admin");
}

/** Shown in the organiser's own chat, and in a group that has an organiser among its members. */
export function OrganiserButton({ chat }: { chat: ConversationSummary }) {
  const app = useApp();
  const { id: conversationId, space_id: spaceId } = chat;
  const mayOpen = mayOpenEvent(chat);
  const revision = useSlice(openGroupChanges, (state) => state.groupDetailsRevision);
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  const stamp = `${revision}:${chat.member_count}`;
  const virtualUserId = useSlice(organisers, (state) => state.byChat[conversationId]?.userId);

  useEffect(() => {
    const login = currentLogin(app);
    const known = app.slice(organisers);
    if (!login || !mayOpen || known.get().byChat[conversationId]?.stamp === stamp) return;
    const lookUp = async () => {
      await afterPaint();
      if (!login.isCurrent()) return;
      const query = { limit: 1, controllerKey: "event_organizer" };
      const { members } = await apiListConversationMembers(login.accessToken, conversationId, query);
      const found = { stamp, userId: members?.[0]?.user_id };
      if (login.isCurrent()) known.set(({ byChat }) => ({ byChat: { ...byChat, [conversationId]: found } }));
    };
    lookUp().catch((error: unknown) => console.warn("[organiser] not looked up", error));
  }, [app, conversationId, mayOpen, stamp]);

  const page = useMemo(
    () => mayOpen && virtualUserId && ({ type: "event-organizer", conversationId, spaceId, virtualUserId } as const),
    [mayOpen, conversationId, spaceId, virtualUserId],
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
