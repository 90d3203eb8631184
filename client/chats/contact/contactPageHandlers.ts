import { openConversation } from "../../conversations/history/openConversation.ts";
import { conversationList, findConversation } from "../../conversations/list/conversationList.ts";
import { setWayBack } from "../../conversations/opening/returnContext.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { FoundUser } from "../../records/search.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

export interface ContactPageHandlers {
  /** The page of the person on the other side of the open chat. */
  openPeerContactPanel(): void;
  openMessageSenderContact(userId: string, sourceMessageId?: string): void;
  /** For somebody who may be known from nowhere else. */
  openUserProfile(person: FoundUser): void;
  openSharedGroupFromContact(userId: string, conversationId: string): void;
  /** Leaves the page for the direct chat, which the server creates when there is none. */
  openContactDirectChat(userId: string): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    contactPage: ContactPageHandlers;
  }
}

export function createContactPageHandlers(app: AppRuntime): ContactPageHandlers {
  function openContact(userId: string | undefined, sourceMessageId?: string) {
    if (!userId || userId === app.account?.userId) return;
    app.do.navigation.openDetailsPanel({ type: "contact", userId, sourceMessageId });
  }

  return {
    openPeerContactPanel: () => openContact(openChatOf(app)?.peer_user_id),
    openMessageSenderContact: openContact,
    openUserProfile: (person) =>
      app.do.navigation.openDetailsPanel({ type: "contact", userId: person.user_id, person }),
    openSharedGroupFromContact(userId, conversationId) {
      setWayBack(app, { contactReturnContext: { userId, conversationId } });
      void app.do.opening.openListConversation(conversationId);
    },
    openContactDirectChat(userId) {
      const { detailsPanel: page } = app.slice(navigation).get();
      const sourceMessageId = page?.type === "contact" ? page.sourceMessageId : undefined;
      return app.do.returns.openDirectChatFromHere(userId, { sourceMessageId });
    },
  };
}

function openChatOf(app: AppRuntime): ConversationSummary | undefined {
  return findConversation(app, app.slice(openConversation).get().activeConversationId);
}

export function findDirectChat(app: AppRuntime, userId: string): ConversationSummary | undefined {
  const isTheirs = (chat?: ConversationSummary) => chat?.type === "dm" && chat.peer_user_id === userId;
  const open = openChatOf(app);
  return isTheirs(open) ? open : app.slice(conversationList).get().conversations.find(isTheirs);
}
