import { VideoCameraGlyph } from "../../../look/icons/firstGlyphs.ts";
import type { ConversationSummary } from "../../../records/conversation.ts";
import type { ChatCommand } from "../ChatFacts.ts";
import { isGroupLike } from "../ChatFacts.ts";

/** With a client, and where calls are off, nobody could join it. */
export function hasConference(chat: ConversationSummary): boolean {
  const canMeet = chat.calls_enabled !== false && !chat.service_state;
  return isGroupLike(chat) && Boolean(chat.space_id) && !chat.discussion && canMeet;
}

export const conferenceSettings: ChatCommand = {
  icon: VideoCameraGlyph,
  label: () => "Настройки конференции",
  isOffered: ({ chat, place }) => place === "header" && hasConference(chat) && !chat.space_link_id,
  run: (app, { conversationId }) => app.do.conferenceManagement.openChatConferenceSettings(conversationId),
};
