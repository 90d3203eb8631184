import { conversationTitle } from "../../../conversations/display/conversationTexts.ts";
import { useViewer } from "../../../conversations/display/viewer.ts";
import { useOpenConversation } from "../../../conversations/list/listViews.ts";

export function useChatTitle(): string {
  const chat = useOpenConversation();
  const viewer = useViewer();
  return chat ? conversationTitle(chat, viewer) : "";
}
