import { CHANNELS_ENABLED } from "../../../core/config/buildSettings.ts";
import { SettingsGlyph } from "../../../look/icons/glyphs.ts";
import type { ChatCommand } from "../ChatFacts.ts";

export const commentSettings: ChatCommand = {
  icon: SettingsGlyph,
  label: () => "Публикации и комментарии",
  isOffered: ({ chat }) =>
    CHANNELS_ENABLED && chat.type === "channel" && Boolean(chat.channel && chat.capabilities?.can_manage),
  run: (app, { conversationId }) => app.do.navigation.openDetailsPanel({ type: "comment-settings", conversationId }),
};
