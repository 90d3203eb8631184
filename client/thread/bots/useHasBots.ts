import { useState } from "react";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { mentionState } from "../../conversations/mentions/mentionState.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useSlice } from "../../runtime/context.ts";
import { createBotSearch } from "./botMessages.ts";

/** Whether the open chat may have a bot. Of a large group only some members are known, so its messages count too. */
export function useHasBots(chat: ConversationSummary | undefined): boolean {
  const isMember = useSlice(mentionState, (state) => state.knownMembers.values().some((member) => member.is_virtual));
  const [holdsBotMessage] = useState(createBotSearch);
  const hasWritten = useSlice(openConversation, (open) => holdsBotMessage(open.openWindow.messages));
  return chat?.type === "group" ? isMember || hasWritten : Boolean(chat?.peer_is_virtual);
}
