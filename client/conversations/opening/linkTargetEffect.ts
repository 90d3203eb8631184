import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { isAdmitted } from "../../session/terms/termsState.ts";
import { linkTarget } from "../../frame/navigation/navigationState.ts";
import { conversationList } from "../list/conversationList.ts";
import { listLoads } from "../list/listLoading.ts";

const NOT_FOUND = "Не удалось открыть чат по ссылке";

/** Opens the chat and the message that a link names, as soon as the list has that chat. */
export const linkTargetEffect: Effect = {
  id: "conversations.openLinkTarget",
  inputs: (app) => [isAdmitted(app), app.slice(linkTarget).get(), isListed(app), isListKnown(app)],
  run(app) {
    const { linkConversationId, linkMessageId, linkDiscussion, linkNavigationIntent } = app.slice(linkTarget).get();
    if (!isAdmitted(app) || !linkConversationId) return;
    if (!app.do.navigation.isNavigationIntentCurrent(linkNavigationIntent)) return;
    if (linkDiscussion) {
      app.do.opening.openComments(linkConversationId, linkMessageId, linkDiscussion.commentId);
    } else if (isListed(app)) {
      app.do.navigation.turnList({ sidebarFilter: "all" });
      void app.do.opening.openListConversation(linkConversationId, { targetMessageId: linkMessageId });
    } else if (isListKnown(app)) {
      const search = new AbortController();
      void lookForChat(app, search.signal);
      return () => search.abort();
    }
  },
};

/** The chat may be newer than the list. When a fresh list brings it, the effect runs again. */
async function lookForChat(app: AppRuntime, signal: AbortSignal) {
  let failure: unknown;
  await app.resource(listLoads).flight?.done;
  if (signal.aborted) return;
  await app.do.listLoading.fetchConversationList({ fresh: true }).catch((error: unknown) => (failure = error));
  if (signal.aborted || isListed(app)) return;
  app.do.navigation.beginNavigationIntent();
  app.do.status.showError(failure, NOT_FOUND);
}

function isListed(app: AppRuntime): boolean {
  return app.slice(conversationList).get().byId.has(app.slice(linkTarget).get().linkConversationId);
}

function isListKnown(app: AppRuntime): boolean {
  return app.slice(conversationList).get().listLoaded;
}
