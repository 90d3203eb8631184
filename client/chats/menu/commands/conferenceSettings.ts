import { VideoCameraGlyph } from "../../../look/icons/firstGlyphs.ts";
import type { ChatCommand } from "../ChatFacts.ts";
import { isGroupLike } from "../ChatFacts.ts";

export const conferenceSettings: ChatCommand = {
  icon: VideoCameraGlyph,
  label: () => "Настройки конференции",
  isOffered: ({ chat, place }) =>
    place === "header" && isGroupLike(chat) && Boolean(chat.space_id) && !chat.discussion && !chat.space_link_id,
  run: (app, { conversationId }) => app.do.conferenceManagement.openChatConferenceSettings(conversationId),
};
