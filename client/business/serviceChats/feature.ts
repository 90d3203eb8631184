/*
 * Registers the service handlers and the two views that a chat with a service state adds to its
 * thread, one in the header and one above the history. Handlers and views sit behind dynamic
 * imports, so their code stays out of this module. The following of service events is declared
 * apart, with its own condition for being needed.
 */
import { hasServiceState } from "../../conversations/display/serviceChats.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import { spaceFolders } from "../../conversations/spaceFolders/spaceFolders.ts";
import { lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { lazyView } from "../../frame/layout/lazyView.tsx";
import { onDemand } from "../../frame/onDemand.ts";
import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import { later } from "../../runtime/later.ts";

/** The daily work of an operator: the chats of a space's clients and the requests in them. */
export const serviceChatsFeature: Feature = {
  handlers: {
    serviceChats: later(async () => (await import("./serviceChatHandlers.ts")).createServiceChatHandlers),
  },
  threadParts: [
    {
      place: "header",
      shows: hasServiceState,
      View: lazyView(async () => (await import("./ServiceBadge.tsx")).ServiceBadge, null, lineFailure),
    },
    {
      place: "aboveHistory",
      shows: hasServiceState,
      View: lazyView(async () => (await import("./ServicePanel.tsx")).ServicePanel, null, lineFailure),
    },
  ],
};

export const serviceFollowing = onDemand("serviceFollowing", {
  wakesOn: ["service_queue.conversation_updated"],
  // Either reason is enough. The second serves a user who has a service chat open while no folder
  // is known to be service managed.
  when: (app) =>
    app
      .slice(spaceFolders)
      .get()
      .folders.some((folder) => folder.isServiceManaged) || isServiceChatOpen(app),
  load: async () => (await import("./serviceFollowing.ts")).serviceFollowingParts,
});

function isServiceChatOpen(app: AppRuntime): boolean {
  const chat = findConversation(app, app.slice(openConversation).get().activeConversationId);
  // The open id may match no held conversation, which has to be ruled out before its service state
  // is looked at.
  return chat !== undefined && hasServiceState(chat);
}
