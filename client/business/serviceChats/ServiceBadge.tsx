import { useEffect, useRef } from "react";
import { serviceQueueLabel } from "../../chats/list/responsibilityRules.ts";
import { isOwnSpaceServiceChat } from "../../conversations/display/serviceChats.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { ChevronDownGlyph } from "../../look/icons/glyphs.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { serviceRequests } from "./serviceState.ts";
import "./serviceChats.css";

/** The chat's queue, beside its title. It brings the hidden panel back. */
export function ServiceBadge({ chat }: { chat: ConversationSummary }) {
  const app = useApp();
  const me = useUserFacts();
  const isHidden = useSlice(serviceRequests, (state) => state.isPanelHidden);
  const { space_id: spaceId = chat.space_id, queue_folder_id: folderId } = chat.service_state ?? {};
  // For either side of the chat: the header offers a call only where the queue takes calls.
  useEffect(() => {
    if (spaceId && folderId) void app.do.publicService.readQueueCalls({ spaceId, folderId });
  }, [app, spaceId, folderId]);
  const badge = useRef<HTMLButtonElement>(null);
  // The button that hid the panel went with it.
  useEffect(() => {
    if (isHidden && document.activeElement === document.body) badge.current?.focus();
  }, [isHidden]);
  if (!isOwnSpaceServiceChat(chat, me)) return null;
  return (
    <button
      ref={badge}
      type="button"
      className="chip serviceBadge"
      data-sla={chat.service_state?.worst_sla_state || "none"}
      title={isHidden ? "Показать обращения" : "Панель обращений"}
      aria-expanded={!isHidden}
      onClick={() => app.slice(serviceRequests).set({ isPanelHidden: false })}
    >
      <span>{serviceQueueLabel(chat)}</span>
      {isHidden && <ChevronDownGlyph />}
    </button>
  );
}
