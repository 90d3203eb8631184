import { VideoCameraGlyph } from "../../../look/icons/glyphs.ts";
import type { ConversationSummary } from "../../../records/conversation.ts";
import { type ChatCommand, isGroupLike } from "../ChatFacts.ts";

export function hasConference(chat: ConversationSummary): boolean {
  return isGroupLike(chat) && Boolean(chat.space_id) && !chat.discussion;
}

export const conferenceSettings: ChatCommand = {
  icon: VideoCameraGlyph,
  label: () => "Настройки конференции",
  isOffered: ({ chat, place }) => place === "header" && hasConference(chat) && !chat.space_link_id,
  run: (app, { conversationId }) => app.do.conferenceManagement.openChatConferenceSettings(conversationId),
};
