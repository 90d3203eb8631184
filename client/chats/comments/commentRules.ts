import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import type { ConversationSummary } from "../../records/conversation.ts";

export function commentsEnabled(chat: ConversationSummary | undefined): boolean {
  return CHANNELS_ENABLED && Boolean(chat?.channel?.comments_enabled ?? chat?.comments?.comments_enabled);
}
