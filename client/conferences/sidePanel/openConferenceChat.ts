import { getViewport } from "../../conversations/history/threadViewport.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

/** Opens the chat where the call is. The returned function brings back the one before, unless the user went elsewhere. */
export function openConferenceChat(app: AppRuntime, chatId: string): () => void {
  const { navigation, opening } = app.do;
  const openId = () => app.slice(openConversation).get().activeConversationId;
  const earlierId = openId();
  if (earlierId === chatId) return () => {};
  const restoreViewport = getViewport(app);
  const intent = navigation.beginNavigationIntent();
  opening.selectConversation(chatId, { staysPut: true, messageNavigationIntent: intent });
  return () => {
    if (openId() !== chatId || !navigation.isNavigationIntentCurrent(intent)) return;
    if (earlierId) opening.selectConversation(earlierId, { staysPut: true, restoreViewport });
    else opening.closeConversation();
  };
}
