import { isOnPremiseMode } from "../../core/config/runtimeConfig.ts";
import { apiEnsureSavedMessages, apiOpenDirectChat } from "../../core/endpoints/conversations.ts";
import { parseAppMessageLink } from "../../core/links/linkReaders.ts";
import type { MessageLinkTarget } from "../../core/links/messageLinks.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { historyJournal } from "../history/historyJournal.ts";
import { openConversation } from "../history/openConversation.ts";
import { threadCache } from "../history/threadCache.ts";
import { conversationList, resolveOpenConversationId, spaceList } from "../list/conversationList.ts";
import { currentLogin } from "../../session/login.ts";

export interface OpenOptions {
  /** The navigation that this opening is a step of; without it a new one begins. */
  messageNavigationIntent?: number;
  targetMessageId?: string;
}

export interface OpeningHandlers {
  /** Decides what a list entry stands for, and opens that. Tells whether a chat was opened. */
  openListConversation(entryId: string, options?: OpenOptions): Promise<boolean>;
  /** Makes a conversation the open one and shows the thread. */
  selectConversation(entryId: string, options?: OpenOptions): void;
  closeConversation(): void;
  openSavedMessages(): Promise<void>;
  /** Opens the direct chat with a user, which the server creates when there is none. */
  openDirectChat(userId: string, options?: OpenOptions): Promise<boolean>;
  /** False for a text that is no link to a message. */
  openMessageLink(link: string | MessageLinkTarget): boolean;
  /** For a chat that the user no longer has: nothing of it stays on this device. */
  removeConversationLocally(conversationId: string): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    opening: OpeningHandlers;
  }
}

export function createOpeningHandlers(app: AppRuntime): OpeningHandlers {
  const list = app.slice(conversationList);
  const openId = () => app.slice(openConversation).get().activeConversationId;
  const isCurrent = (intent: number) => app.do.navigation.isNavigationIntentCurrent(intent);
  const intentOf = (options: OpenOptions) =>
    options.messageNavigationIntent ?? app.do.navigation.beginNavigationIntent();
  const closeSidePage = () => app.slice(navigation).set({ sidePage: null });

  function isSuspended(spaceId: string | undefined): boolean {
    const space = app
      .slice(spaceList)
      .get()
      .spaces.find(({ id }) => id === spaceId);
    return space?.billing_status === "suspended" && !isOnPremiseMode();
  }

  function refuse(notice: string): false {
    app.do.status.setNotice(notice);
    return false;
  }

  /** The chat joins the list whatever the user has done meanwhile; it opens only if they are still waiting for it. */
  async function openFromServer(
    request: (accessToken: string) => Promise<ConversationSummary>,
    options: OpenOptions,
    failureText: string,
  ): Promise<boolean> {
    const login = currentLogin(app);
    const messageNavigationIntent = intentOf(options);
    if (!login || !isCurrent(messageNavigationIntent)) return false;
    const upsertAnswer = app.do.conversations.expectConversation();
    try {
      const chat = await request(login.accessToken);
      if (!login.isCurrent()) return false;
      upsertAnswer(chat);
      if (!isCurrent(messageNavigationIntent)) return false;
      opening.selectConversation(chat.id, { ...options, messageNavigationIntent });
      closeSidePage();
      return true;
    } catch (error) {
      if (login.isCurrent() && isCurrent(messageNavigationIntent)) app.do.status.showError(error, failureText);
      return false;
    }
  }

  function leaveOpenChat() {
    app.do.drafts.resetComposer();
    app.do.history.setActiveConversation("");
  }

  const opening: OpeningHandlers = {
    async openListConversation(entryId, given = {}) {
      const options = { ...given, messageNavigationIntent: intentOf(given) };
      if (!isCurrent(options.messageNavigationIntent)) return false;
      const entry = list.get().byId.get(entryId);
      if (entry?.open_target_user_id) {
        if (entry.peer_virtual_available !== false) return opening.openDirectChat(entry.open_target_user_id, options);
        if (!entry.open_conversation_id) return refuse("AI-агент сейчас недоступен.");
      } else if (isSuspended(entry?.space_id)) {
        return refuse("Пространство приостановлено: оплатите текущий баланс, чтобы продолжить работу.");
      }
      opening.selectConversation(entryId, options);
      app.do.reading.clearManualUnread(openId());
      app.do.status.setErrorText("");
      app.do.status.setNotice("");
      return true;
    },

    selectConversation(entryId, options = {}) {
      if (!isCurrent(intentOf(options))) return;
      const conversationId = resolveOpenConversationId(app, entryId);
      const isSwitch = conversationId !== openId();
      app.do.navigation.closeDetailsPanel();
      if (isSwitch) void app.do.drafts.saveComposerDraftNow();
      app.do.history.setActiveConversation(conversationId, {
        listEntryId: entryId,
        targetMessageId: options.targetMessageId,
      });
      if (isSwitch) app.do.drafts.loadDraftIntoComposer(conversationId);
      app.do.navigation.showPhonePane("thread");
    },

    closeConversation() {
      if (!openId()) return;
      app.do.navigation.beginNavigationIntent();
      void app.do.drafts.saveComposerDraftNow();
      leaveOpenChat();
    },

    async openSavedMessages() {
      closeSidePage();
      const saved = list.get().conversations.find((entry) => entry.type === "saved");
      if (saved) opening.selectConversation(saved.id);
      else await openFromServer(apiEnsureSavedMessages, {}, "Не удалось открыть Избранное");
    },

    async openDirectChat(userId, options = {}) {
      app.do.status.setErrorText("");
      return app.do.status.whileBusy(() =>
        openFromServer((token) => apiOpenDirectChat(token, userId), options, "Не удалось открыть диалог"),
      );
    },

    openMessageLink(link) {
      const target = typeof link === "string" ? parseAppMessageLink(link) : link;
      if (!target) return false;
      closeSidePage();
      app.do.navigation.beginMessageNavigation(target.conversationId, target.messageId);
      return true;
    },

    removeConversationLocally(conversationId) {
      if (conversationId === openId()) leaveOpenChat();
      app.resource(historyJournal).record(conversationId, () => []);
      app.resource(threadCache).invalidateCachedWindow(conversationId);
      app.do.conversations.removeFromList(conversationId);
      app.do.drafts.discardConversationDraft(conversationId);
    },
  };
  return opening;
}
