import { parseAppMessageLink, readConversationIdFromUrl, readMessageIdFromUrl } from "../../core/links/linkReaders.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

export function openConversationLink(app: AppRuntime, link: string): void {
  const conversationId = readConversationIdFromUrl(link);
  if (conversationId)
    app.do.navigation.beginMessageNavigation(conversationId, readMessageIdFromUrl(link), parseAppMessageLink(link));
}
