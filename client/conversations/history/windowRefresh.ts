import { VIRTUALIZED_HISTORY_ENABLED } from "../../core/config/buildSettings.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { afterPaint } from "../../runtime/afterPaint.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { findConversation } from "../list/conversationList.ts";
import { isTransientRequestError } from "../loadFailure.ts";
import { currentLogin, type Login } from "../../session/login.ts";
import { keepIfSame } from "../../records/sameRecord.ts";
import { compareMessages } from "../messages/messageOrder.ts";
import { historyLoads, type Destination } from "./historyLoads.ts";
import { hasUnread, holdsMessage, isSent, mergeHistoryWindow } from "./historyWindow.ts";
import { historyIntentKey, type HistoryIntent } from "./initialWindow.ts";
import { openConversation, type OpenConversationState, type ScrollTarget } from "./openConversation.ts";
import { getViewport } from "./threadViewport.ts";
import { loadInitialHistoryWindow, prefetchInFlight, rememberStretch, type LoadedWindow } from "./windowLoading.ts";

/** Loads the open chat's window for the current destination, in place of a load that is running. Never fails. */
export function loadOpenWindow(app: AppRuntime, fresh = false): Promise<void> {
  const login = currentLogin(app);
  if (!login || !app.slice(openConversation).get().activeConversationId) return Promise.resolve();
  const loads = app.resource(historyLoads);
  loads.window?.abort.abort();
  const abort = new AbortController();
  const done = refreshWindow(app, login, fresh, abort.signal).finally(() => {
    if (loads.window?.abort === abort) loads.window = null;
  });
  loads.window = { abort, done };
  return done;
}

export function settledScrollTarget(held: ScrollTarget, messageId: string | undefined): ScrollTarget {
  return keepIfSame(held, { ...held, kind: messageId ? "unread" : "bottom", messageId });
}

async function refreshWindow(app: AppRuntime, login: Login, fresh: boolean, signal: AbortSignal) {
  const open = app.slice(openConversation);
  const loads = app.resource(historyLoads);
  const { destination } = loads;
  const conversationId = open.get().activeConversationId;
  const chat = findConversation(app, conversationId);
  const intent = intentOf(destination, open.get());
  const status = loads.status.begin(`history:${conversationId}`);
  const isCurrent = () => !signal.aborted && login.isCurrent();
  if (destination) open.set({ loadingMessages: true });

  try {
    // A chat that opens where it should from the cache is drawn first, and checked with the server then.
    if (destination === "unread" && open.get().presentationReady && !open.get().cachedHistoryUnconfirmed) {
      await afterPaint();
      if (!isCurrent()) return;
    }
    const prefetch = app.resource(prefetchInFlight).current;
    const reusable = !fresh && prefetch?.intentKey === historyIntentKey(conversationId, chat, intent);
    const loaded =
      (reusable && (await prefetch.window.catch(() => null))) ||
      (await loadInitialHistoryWindow(app, login, conversationId, { ...intent, fresh, signal }));
    if (!isCurrent()) return;
    loads.destination = null;
    const wantedId = destination && intent.ensureMessageId;
    if (wantedId === open.get().focusMessageAnchorId && !holdsMessage(loaded.messages, wantedId)) {
      app.do.status.setNotice(goneText(chat));
      // The chat opens as ever: at its end, all before it would be read at once.
      app.do.history.acknowledgeFocusMessage();
      return app.do.history.setActiveConversation(conversationId, { listEntryId: open.get().activeListEntryId });
    }
    if (destination === "unread" && chat) correctUnreadBoundary(app, chat, loaded);
    if (!destination && wouldCarryReaderOff(app, loaded))
      open.set({ hasNewerHistory: true, refreshError: "", loadingMessages: false });
    else showLoadedWindow(app, loaded, destination);
    status.finish();
    if (loads.hasMissedEvents) void recheckOtherPages(app, login, loaded);
  } catch (error) {
    if (VIRTUALIZED_HISTORY_ENABLED) await loads.stored;
    // Taken away while no events came: the list knows, and closes it. A discussion asks after its post.
    if (isCurrent() && !chat?.discussion && hasErrorStatus(error, 403, 404)) {
      const options = { fresh: true, preserveActiveConversation: false };
      await app.do.listLoading.fetchConversationList(options).catch(() => {});
    }
    if (!isCurrent()) return;
    showFailure(app, error);
    status.fail(error);
  }
  loads.indicator.finishHistoryLoadingIndicator();
}

function goneText(chat: ConversationSummary | undefined): string {
  if (chat?.discussion) return "Комментарий больше недоступен";
  return chat?.type === "channel" ? "Публикация больше недоступна" : "Сообщение больше недоступно";
}

/** More than a page has come during an outage. Whoever is reading further up stays there, and pages on from there. */
function wouldCarryReaderOff(app: AppRuntime, loaded: LoadedWindow): boolean {
  const held = app.slice(openConversation).get().openWindow.messages.findLast(isSent);
  const first = loaded.messages.find(isSent);
  if (!held || !first || !loaded.cursor || compareMessages(first, held) <= 0) return false;
  const viewport = getViewport(app);
  return viewport !== null && !viewport.isAtEnd;
}

/** What was deleted or edited while no events came may lie in any loaded page. */
async function recheckOtherPages(app: AppRuntime, login: Login, loaded: LoadedWindow) {
  const loads = app.resource(historyLoads);
  const { conversationId, messages } = app.slice(openConversation).get().openWindow;
  const doubtedIds = new Set(messages.filter(isSent).map(({ id }) => id));
  for (const { id } of loaded.messages) doubtedIds.delete(id);
  loads.hasMissedEvents = false;
  loads.recheck?.abort();
  if (doubtedIds.size === 0) return;
  const { signal } = (loads.recheck = new AbortController());
  try {
    const { recheckLoadedPages } = await import("./recheckLoadedPages.ts");
    await recheckLoadedPages(app, login, doubtedIds, signal);
  } catch (error) {
    loads.hasMissedEvents = true;
    if (signal.aborted || !login.isCurrent()) return;
    console.warn("[thread] failed to read the loaded pages again", conversationId, String(error));
    if (isTransientRequestError(error)) app.do.realtime.scheduleRefresh(`history:${conversationId}`);
  }
}

function intentOf(
  destination: Destination | null,
  { openWindow, hasNewerHistory }: OpenConversationState,
): HistoryIntent {
  if (destination === "unread") return { ensureUnreadBoundary: true };
  if (destination) return destination === "bottom" ? {} : { ensureMessageId: destination.messageId };
  if (!hasNewerHistory) return {};
  // A routine refresh must not carry the reader off to the end of the chat.
  const sent = openWindow.messages.filter(isSent);
  return { ensureMessageId: sent[(sent.length - 1) >> 1]?.id };
}

function showLoadedWindow(app: AppRuntime, loaded: LoadedWindow, destination: Destination | null) {
  const open = app.slice(openConversation);
  const { openWindow: held, hasNewerHistory } = open.get();
  const loads = app.resource(historyLoads);
  const wasCached = loads.showsCachedWindow || open.get().cachedHistoryUnconfirmed;
  const { messages, cursor } = mergeHistoryWindow(held, loaded, wasCached);
  loads.showsCachedWindow = false;
  const keptEnd =
    !hasNewerHistory && !wasCached && messages.findLast(isSent)?.id === held.messages.findLast(isSent)?.id;
  const reachesEnd = loaded.reachesEnd || keptEnd;
  if (cursor !== held.cursor) app.do.paging.cancelOlderPageRequest();
  if (messages !== held.messages) app.do.paging.cancelNewerPageRequest();
  const unchanged = messages === held.messages && cursor === held.cursor && held.windowKind === loaded.kind;

  open.set((state) => ({
    ...arrivalAt(destination, state, loaded),
    openWindow: unchanged ? held : { ...held, messages, cursor, windowKind: loaded.kind },
    hasNewerHistory: !reachesEnd,
    cachedHistoryUnconfirmed: false,
    loadingMessages: false,
    refreshError: "",
    historyLoadError: "",
    presentationReady: !state.showLoadingSkeleton,
  }));
  // What the user is reading now is of no use at the next opening, unless it is all that there is.
  const targetMessageId = reachesEnd ? undefined : loaded.targetMessageId;
  if (destination || !unchanged)
    rememberStretch(app, held.conversationId, { messages, cursor, reachesEnd, targetMessageId });
}

/** The scroll target and the focus once a window has come for a destination. */
function arrivalAt(
  destination: Destination | null,
  state: OpenConversationState,
  loaded: LoadedWindow,
): Partial<OpenConversationState> {
  const wantedId = typeof destination === "string" ? undefined : destination?.messageId;
  const placeId = wantedId ?? (destination === "unread" ? loaded.confirmedUnreadMessageId : undefined);
  const foundId = holdsMessage(loaded.messages, placeId) ? placeId : undefined;
  const { scrollTarget: target } = state;
  // A cached window that was exact has been scrolled already, and the user may have moved on since.
  const settles = target && (target.kind === "pending" || state.cachedHistoryUnconfirmed);
  const scrollTarget = settles ? settledScrollTarget(target, foundId) : target;

  if (!wantedId || state.focusMessageAnchorId !== wantedId) return { scrollTarget };
  if (holdsMessage(state.openWindow.messages, wantedId)) return { scrollTarget };
  return { scrollTarget, focusMessageId: wantedId, focusMessageRevision: state.focusMessageRevision + 1 };
}

/** The history knows better than the list where the unread messages begin, and whether there are any. */
function correctUnreadBoundary(app: AppRuntime, before: ConversationSummary, loaded: LoadedWindow) {
  if (!hasUnread(before)) return;
  app.do.conversations.updateConversationAndLinks(before.open_conversation_id || before.id, (entry) => {
    if (entry.read_at !== before.read_at || entry.last_message_id !== before.last_message_id) return entry;
    // The first unread message was deleted, and the list has learnt meanwhile which one follows it.
    const { staleUnreadMessageId: staleId } = loaded;
    if (staleId && entry.oldest_unread_message_id && entry.oldest_unread_message_id !== staleId) return entry;
    const oldest_unread_message_id = loaded.confirmedUnreadMessageId;
    if (oldest_unread_message_id || entry.manually_unread) return { ...entry, oldest_unread_message_id };
    return { ...entry, oldest_unread_message_id, unread_count: 0 };
  });
}

function showFailure(app: AppRuntime, error: unknown) {
  const open = app.slice(openConversation);
  const loads = app.resource(historyLoads);
  const { openWindow, scrollTarget } = open.get();
  const presented = openWindow.windowKind !== null;
  const refreshError = presented ? "Не удалось обновить сообщения" : "Не удалось загрузить сообщения";
  console.warn("[thread] failed to refresh messages", openWindow.conversationId, String(error));
  if (!presented && !isTransientRequestError(error)) app.do.status.showError(error, refreshError);
  // The user reads on where they are: a jump that came minutes later would be a surprise.
  const dropsJump = presented && typeof loads.destination === "object" && !open.get().cachedHistoryUnconfirmed;
  if (dropsJump && loads.destination) {
    loads.destination = null;
    open.set({ focusMessageId: "" });
  }
  open.set({
    refreshError,
    loadingMessages: false,
    scrollTarget: scrollTarget?.kind === "pending" ? settledScrollTarget(scrollTarget, undefined) : scrollTarget,
  });
}
