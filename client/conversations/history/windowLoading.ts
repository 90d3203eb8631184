import { VIRTUALIZED_HISTORY_ENABLED } from "../../core/config/buildSettings.ts";
import { apiListMessages } from "../../core/endpoints/messages.ts";
import type { Message, MessagePage } from "../../records/message.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { findConversation } from "../list/conversationList.ts";
import type { Login } from "../../session/login.ts";
import { replaceUnseenReactions } from "../reading/unseenReactions.ts";
import { expectHistoryPage } from "../storedHistory/storedHistory.ts";
import { historyJournal } from "./historyJournal.ts";
import { pageReachesChatEnd, THREAD_CACHE_WINDOW_MESSAGES, type Stretch } from "./historyWindow.ts";
import {
  cursorFromPage,
  fetchInitialHistoryWindow,
  HISTORY_PAGE_SIZE,
  type HistoryIntent,
  type InitialHistoryWindow,
} from "./initialWindow.ts";
import { presentThreadMessages, unhideReturnedMessages } from "./presentMessages.ts";
import { threadCache } from "./threadCache.ts";

/** A fetched window with everything that happened to its messages while it was on its way. */
export interface LoadedWindow extends Stretch, Omit<InitialHistoryWindow, "page"> {
  readonly reachesEnd: boolean;
}

/** The load that the pointer has started by resting on a row. A click on that row takes it over. */
export const prefetchInFlight = defineResource("prefetchInFlight", "account", () => ({
  current: null as { intentKey: string; window: Promise<LoadedWindow> } | null,
}));

export async function loadInitialHistoryWindow(
  app: AppRuntime,
  login: Login,
  conversationId: string,
  { fresh, signal, ...intent }: HistoryIntent & { fresh?: boolean; signal?: AbortSignal },
): Promise<LoadedWindow> {
  const chat = findConversation(app, conversationId);
  const keepPage = VIRTUALIZED_HISTORY_ENABLED && expectHistoryPage(app, conversationId);
  const { page: fetched, replayHistoryJournal } = await app
    .resource(historyJournal)
    .read(conversationId, () =>
      fetchInitialHistoryWindow(
        (place) =>
          apiListMessages(login.accessToken, conversationId, HISTORY_PAGE_SIZE, null, { ...place, fresh, signal }),
        chat,
        intent,
      ),
    );
  if (!login.isCurrent()) throw new DOMException("The session has ended", "AbortError");
  const { page, ...found } = fetched;
  if (keepPage) void keepPage(page, found);
  const messages = acceptPage(app, conversationId, page);
  const reachesEnd = found.kind === "tail" || pageReachesChatEnd(messages, chat, findConversation(app, conversationId));
  return { ...found, messages: replayHistoryJournal(messages, reachesEnd), cursor: cursorFromPage(page), reachesEnd };
}

/** Takes note of the page's unseen reactions, and gives its messages as the thread shows them. */
export function acceptPage(app: AppRuntime, conversationId: string, page: MessagePage): Message[] {
  const messages = presentThreadMessages(app, page.messages ?? []);
  unhideReturnedMessages(app, conversationId, messages);
  const ids = messages.map((message) => message.id);
  replaceUnseenReactions(app, conversationId, ids, page.unseen_reactions ?? []);
  return messages;
}

/** Cached as a tail wherever that keeps the target, because only a tail window takes new messages in. */
export function rememberStretch(
  app: AppRuntime,
  conversationId: string,
  {
    messages,
    cursor,
    reachesEnd,
    targetMessageId,
  }: Pick<LoadedWindow, keyof Stretch | "reachesEnd" | "targetMessageId">,
) {
  const losesTarget = messages.slice(0, -THREAD_CACHE_WINDOW_MESSAGES).some(({ id }) => id === targetMessageId);
  const kind = reachesEnd && !losesTarget ? "tail" : "around";
  app.resource(threadCache).rememberHistoryWindow({ conversationId, kind, targetMessageId, messages, cursor });
}
