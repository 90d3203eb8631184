import { apiEnsureSavedMessages, apiOpenDirectChat } from "../../core/endpoints/conversations.ts";
import { conferenceJoinUrl } from "../../core/links/appLinks.ts";
import { parseAppMessageLink, readConferenceTokenFromUrl } from "../../core/links/linkReaders.ts";
import type { MessageLinkTarget } from "../../core/links/messageLinksRules.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { ConversationDiscussion, ConversationSummary } from "../../records/conversation.ts";
import { announce } from "../../runtime/announce.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { publicServiceTarget, type ServiceLine } from "../display/serviceChats.ts";
import { historyJournal } from "../history/historyJournal.ts";
import { openConversation, type ThreadViewport } from "../history/openConversation.ts";
import { threadCache } from "../history/threadCache.ts";
import {
  conversationList,
  findConversation,
  findSpace,
  isSuspended,
  resolveOpenConversationId,
} from "../list/conversationList.ts";
import { entriesShowing } from "../list/listIndexRules.ts";
import { currentLogin } from "../../session/login.ts";
import { contextBackLabel, returnContext, setWayBack } from "./returnContext.ts";

export interface OpenOptions {
  /** The navigation that this opening is a step of; without it a new one begins. */
  messageNavigationIntent?: number;
  /** The row that was pressed, where it is a link's and not the chat's own. */
  listEntryId?: string;
  targetMessageId?: string;
  /** What `getViewport` gave when the user was in that chat. */
  restoreViewport?: ThreadViewport | null;
  /** Shows it without going there: whatever covers the main panel stays, as a conference does beside its own chat. */
  staysPut?: boolean;
}

/** What a row of the list or a search result stands for. */
export interface ChatTarget {
  readonly conversationId: string;
  readonly messageId?: string;
  readonly discussion?: ConversationDiscussion;
}

export interface OpeningHandlers {
  /** Unlike a link, it leaves the sidebar's filter and scope as they are. */
  openChatOrDiscussion(target: ChatTarget): void;
  /** The discussion of a post, which the server makes when there is none. */
  openComments(parentChannelId: string, sourcePostId: string, targetCommentId?: string): void;
  /** Decides what a list entry stands for, and opens that. Tells whether a chat was opened. */
  openListConversation(entryId: string, options?: OpenOptions): Promise<boolean>;
  /** Makes a conversation the open one and shows the thread. */
  selectConversation(entryId: string, options?: OpenOptions): void;
  closeConversation(): void;
  openSavedMessages(): Promise<void>;
  /** Opens the direct chat with a user, which the server creates when there is none. */
  openDirectChat(userId: string, options?: OpenOptions): Promise<boolean>;
  /** False for a text that links to neither a message nor a meeting nor its recap. */
  openMessageLink(link: string | MessageLinkTarget): boolean;
  /**
   * For a chat that the user no longer has. It may come back, so what was written there stays, unless the user gave the
   * chat up: left it, or deleted it.
   */
  removeConversationLocally(conversationId: string, how?: { isGivenUp?: boolean }): void;
  /** For one that has been taken away: if it was open, the user learns why. */
  loseConversation(conversationId: string): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    opening: OpeningHandlers;
  }
  interface Announcements {
    /** Told while the chat is still listed and open. `entryIds` are its own id and those of the links to it. */
    conversationRemoved: { conversationId: string; entryIds: readonly string[]; isGivenUp: boolean };
    /** An entry of the list stands for a public line, where the user's own chat has to be opened. */
    serviceLineWanted: { line: ServiceLine; intent: number };
    serviceProfileWanted: { spaceId: string };
  }
  interface Feature {
    /** The open chat has been taken away, and this subject may know why. True once it has said so. */
    explainLoss?(app: AppRuntime, chat: ConversationSummary): Promise<boolean>;
    /** Shows what a link in a message leads to. False when it is not this subject's. */
    followLink?(app: AppRuntime, link: string): boolean;
  }
}

export function createOpeningHandlers(app: AppRuntime): OpeningHandlers {
  const list = app.slice(conversationList);
  const openId = () => app.slice(openConversation).get().activeConversationId;
  const isCurrent = (intent: number) => app.do.navigation.isNavigationIntentCurrent(intent);
  const intentOf = (options: OpenOptions) =>
    options.messageNavigationIntent ?? app.do.navigation.beginNavigationIntent();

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
    const endWait = app.do.history.awaitOpening(messageNavigationIntent);
    try {
      const chat = await request(login.accessToken);
      if (!login.isCurrent()) return false;
      upsertAnswer(chat);
      if (!isCurrent(messageNavigationIntent)) return false;
      opening.selectConversation(chat.id, { ...options, messageNavigationIntent });
      return true;
    } catch (error) {
      // Also a lost connection is told: nothing else would show that the press has failed.
      if (login.isCurrent() && isCurrent(messageNavigationIntent)) {
        app.do.status.setErrorText(describeFailure(error, failureText));
      }
      return false;
    } finally {
      endWait();
    }
  }

  function leadsToServiceLine(entryId: string, intent: number): boolean {
    const entry = list.get().byId.get(entryId);
    const line = entry && publicServiceTarget(entry);
    if (line) announce(app, "serviceLineWanted", { line, intent });
    return Boolean(line);
  }

  async function explainLoss(chat: ConversationSummary) {
    const login = currentLogin(app);
    for (const feature of app.features) if (await feature.explainLoss?.(app, chat).catch(() => false)) return;
    if (login?.isCurrent()) app.do.status.setNotice(`${chat.discussion ? "Канал" : "Чат"} больше недоступен`);
  }

  function leaveOpenChat() {
    app.do.drafts.resetComposer();
    app.do.history.setActiveConversation("");
  }

  const opening: OpeningHandlers = {
    openChatOrDiscussion({ conversationId, messageId, discussion }) {
      if (list.get().byId.has(conversationId)) {
        void opening.openListConversation(conversationId, { targetMessageId: messageId });
      } else if (discussion?.parent_conversation_id && discussion.parent_message_id) {
        opening.openComments(discussion.parent_conversation_id, discussion.parent_message_id, messageId);
      } else {
        // The chat may be newer than the list.
        app.do.navigation.beginMessageNavigation(conversationId, messageId ?? "");
      }
    },

    openComments(parentChannelId, sourcePostId, targetCommentId) {
      void app.do.discussions.openDiscussion({ parentChannelId, sourcePostId, targetCommentId }, intentOf({}));
    },

    async openListConversation(entryId, given = {}) {
      const options = { ...given, messageNavigationIntent: intentOf(given) };
      if (!isCurrent(options.messageNavigationIntent)) return false;
      const entry = list.get().byId.get(entryId);
      const agentId = entry?.open_target_user_id;
      if (agentId) {
        if (entry.peer_virtual_available !== false) {
          return opening.openDirectChat(agentId, { ...options, listEntryId: entryId });
        }
        if (!entry.open_conversation_id) return refuse("AI-агент сейчас недоступен.");
      } else if (entry?.space_id && isSuspended(findSpace(app, entry.space_id))) {
        announce(app, "spacePageWanted", { spaceId: entry.space_id });
        return refuse("Пространство приостановлено: оплатите текущий баланс, чтобы продолжить работу.");
      }
      if (leadsToServiceLine(entryId, options.messageNavigationIntent)) return true;
      opening.selectConversation(entryId, options);
      if (!contextBackLabel(app.slice(returnContext).get(), openId())) setWayBack(app);
      app.do.reading.clearManualUnread(openId());
      app.do.status.setErrorText("");
      app.do.status.setNotice("");
      return true;
    },

    selectConversation(entryId, options = {}) {
      const intent = intentOf(options);
      if (!isCurrent(intent)) return;
      if (leadsToServiceLine(entryId, intent)) return;
      const conversationId = resolveOpenConversationId(app, entryId);
      const isSwitch = conversationId !== openId();
      if (!options.staysPut) {
        app.do.navigation.closeDetailsPanel();
        app.do.navigation.closeSidePanels();
      }
      if (isSwitch) void app.do.drafts.saveComposerDraftNow();
      app.do.history.setActiveConversation(conversationId, {
        listEntryId: options.listEntryId ?? entryId,
        targetMessageId: options.targetMessageId,
        restoreViewport: options.restoreViewport,
      });
      if (isSwitch) app.do.drafts.loadDraftIntoComposer(conversationId);
      if (!options.staysPut) app.do.navigation.showPhonePane("thread");
    },

    closeConversation() {
      if (!openId()) return;
      app.do.navigation.beginNavigationIntent();
      void app.do.drafts.saveComposerDraftNow();
      leaveOpenChat();
    },

    async openSavedMessages() {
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
      if (typeof link === "string") {
        if (takeMeetingLink(app, link) || app.features.some((feature) => feature.followLink?.(app, link))) return true;
      }
      const target = typeof link === "string" ? parseAppMessageLink(link) : link;
      if (!target) return false;
      app.do.navigation.beginMessageNavigation(target.conversationId, target.messageId, target);
      return true;
    },

    removeConversationLocally(conversationId, { isGivenUp = false } = {}) {
      const entryIds = new Set([conversationId, ...entriesShowing(list.get(), conversationId).map(({ id }) => id)]);
      announce(app, "conversationRemoved", { conversationId, entryIds: [...entryIds], isGivenUp });
      if (conversationId === openId()) leaveOpenChat();
      app.resource(historyJournal).record(conversationId, () => []);
      app.resource(threadCache).invalidateCachedWindow(conversationId);
      app.do.conversations.removeFromList(conversationId);
      if (isGivenUp) app.do.drafts.discardConversationDraft(conversationId);
    },

    loseConversation(conversationId) {
      const chat = conversationId === openId() && findConversation(app, conversationId);
      opening.removeConversationLocally(conversationId);
      // What the user is doing at this moment is no news: its event is often quicker than its answer.
      if (chat && !app.slice(statusLine).get().busy) void explainLoss(chat);
    },
  };
  return opening;
}

/** An invitation to a meeting of this server. Left to the browser, it would open a second messenger. */
function takeMeetingLink(app: AppRuntime, link: string): boolean {
  const token = readConferenceTokenFromUrl(link);
  if (!token || link !== conferenceJoinUrl(token)) return false;
  void app.do.conferenceLink.takeConferenceLink(token);
  return true;
}
