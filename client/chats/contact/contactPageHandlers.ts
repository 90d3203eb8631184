import { openConversation } from "../../conversations/history/openConversation.ts";
import { conversationList, findConversation } from "../../conversations/list/conversationList.ts";
import { returnContext } from "../../conversations/opening/returnContext.ts";
import { currentLogin } from "../../session/login.ts";
import { apiListSharedGroups } from "../../core/endpoints/contacts.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { sharedGroups } from "./sharedGroups.ts";

export interface ContactPageHandlers {
  /** The page of the person on the other side of the open chat. */
  openPeerContactPanel(): void;
  openMessageSenderContact(userId: string, sourceMessageId?: string): void;
  openSharedGroupFromContact(userId: string, conversationId: string): void;
  /** Leaves the page for the direct chat, which the server creates when there is none. */
  openContactDirectChat(userId: string): Promise<void>;
  /** Never fails: the list then stays as it was, or is empty. */
  loadSharedGroups(userId: string): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    contactPage: ContactPageHandlers;
  }
}

export function createContactPageHandlers(app: AppRuntime): ContactPageHandlers {
  const ways = app.slice(returnContext);

  function openContact(userId: string | undefined) {
    if (userId && userId !== app.account?.userId) app.do.navigation.openDetailsPanel({ type: "contact", userId });
  }

  return {
    openPeerContactPanel: () => openContact(openChatOf(app)?.peer_user_id),
    openMessageSenderContact(userId, sourceMessageId) {
      const conversationId = openChatOf(app)?.id;
      if (conversationId && userId && userId !== app.account?.userId) {
        ways.set({ contactReturnContext: { userId, conversationId, sourceMessageId } });
      }
      openContact(userId);
    },
    openSharedGroupFromContact(userId, conversationId) {
      ways.set({ contactReturnContext: { userId, conversationId } });
      void app.do.opening.openListConversation(conversationId);
    },
    openContactDirectChat(userId) {
      const origin = ways.get().contactReturnContext;
      const sourceMessageId = origin?.userId === userId ? origin.sourceMessageId : undefined;
      return app.do.returns.openDirectChatFromHere(userId, { sourceMessageId });
    },
    async loadSharedGroups(userId) {
      const login = currentLogin(app);
      if (!login) return;
      const reply = await apiListSharedGroups(login.accessToken, userId).catch(() => null);
      if (!login.isCurrent()) return;
      app.slice(sharedGroups).set(({ sharedGroupsByUser: held }) => ({
        sharedGroupsByUser: { ...held, [userId]: (reply ? reply.groups : held[userId]) ?? [] },
      }));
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
