import { conversationTitle } from "../../../conversations/display/conversationTexts.ts";
import { useUserFacts } from "../../../conversations/display/userFacts.ts";
import { useOpenConversation } from "../../../conversations/list/listViews.ts";

export function useChatTitle(): string {
  const chat = useOpenConversation();
  const me = useUserFacts();
  return chat ? conversationTitle(chat, me) : "";
}
