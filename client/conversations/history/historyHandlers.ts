import { VIRTUALIZED_HISTORY_ENABLED } from "../../core/config/buildSettings.ts";
import { type HistoryCursor, isOwnMessage, type Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { findConversation } from "../list/conversationList.ts";
import { endThreadModes } from "../messages/threadModeState.ts";
import { unheardReadings } from "../reading/readAcknowledgements.ts";
import { outbox } from "../sending/outbox.ts";
import { readStoredEnd, readStoredWindow } from "../storedHistory/storedPages.ts";
import { historyLoads } from "./historyLoads.ts";
import { holdsMessage, pickCachedWindowForOpen, reachesChatEnd, unreadBoundaryOf } from "./historyWindow.ts";
import {
  openConversation,
  type OpenConversationState,
  type OpenMessageWindow,
  type ScrollTarget,
  type ThreadViewport,
} from "./openConversation.ts";
import { threadCache } from "./threadCache.ts";
import { coveredViewport, getViewport } from "./threadViewport.ts";
import { loadOpenWindow, settledScrollTarget } from "./windowRefresh.ts";

export interface ActivationOptions {
  listEntryId?: string;
  targetMessageId?: string;
  restoreViewport?: ThreadViewport | null;
}

export interface HistoryHandlers {
  /** The only way the open chat changes; an empty id closes it. What is cached shows in the same task. */
  setActiveConversation(conversationId: string, options?: ActivationOptions): void;
  /** For a chat that only the server can open: until the wait is ended, the field of the former one takes no text. */
  awaitOpening(intent: number): () => void;
  /** Brings the open window up to date without moving the reader. Never fails: see `refreshError`. */
  refreshConversationMessages(options?: { fresh?: boolean }): Promise<void>;
  /**
   * After a time without events: the same with the chat list. A reader at the end is led to where the missed messages
   * begin; until then nothing counts as seen. Once the outage is over, every other page that is loaded is read again.
   */
  refreshAfterOutage(isOver?: boolean): Promise<void>;
  /** The retry button of a failed load. */
  reloadConversationHistory(): Promise<void>;
  /** Brings a message of the open chat into view, loading the history around it when it isn't there. */
  focusMessage(messageId: string): void;
  acknowledgeFocusMessage(): void;
  /** Loads the newest messages when the window doesn't end with them. */
  jumpToBottom(): void;
  /** For whoever comes back: from the end of the open chat to the first unread message, if there is one. */
  returnToUnread(): boolean;
  /** Events were missed, and a refresh will follow. */
  noteGap(): void;
  /** The open chat was marked unread from this message on, which the thread then shows. */
  showMarkedUnread(messageId?: string): void;
  /** The messages of the open window have changed, or a part of it has been given up. */
  replaceMessages(messages: readonly Message[], cursor?: HistoryCursor | null, hasNewerHistory?: boolean): void;
  /** After the history was cleared: an empty thread that waits for nothing. */
  showEmptyHistory(): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    history: HistoryHandlers;
  }
}

type Presentation = Partial<OpenConversationState> & { openWindow: OpenMessageWindow; scrollTarget: ScrollTarget };

export function createHistoryHandlers(app: AppRuntime): HistoryHandlers {
  const open = app.slice(openConversation);
  const loads = () => app.resource(historyLoads);

  function abortLoads() {
    const running = loads();
    running.window?.abort.abort();
    running.recheck?.abort();
    Object.assign(running, { window: null, destination: null });
    running.indicator.clearHistoryLoadingTimers();
    running.status.reset();
    app.do.paging.cancelOlderPageRequest();
    app.do.paging.cancelNewerPageRequest();
  }

  function beginScrollTarget(conversationId: string): ScrollTarget {
    app.do.paging.cancelOlderPageRequest();
    return { conversationId, revision: ++loads().lastScrollRevision, kind: "pending" };
  }

  /** A chat's first picture: its cached window, or else only what the user has written there and not yet sent. */
  function presentCached(conversationId: string, targetMessageId: string, generation: number): Presentation {
    const cache = app.resource(threadCache);
    const chat = findConversation(app, conversationId);
    const window = cache.get(conversationId);
    const pick = pickCachedWindowForOpen(window, chat, targetMessageId);
    const scrollTarget = beginScrollTarget(conversationId);
    loads().showsCachedWindow = true;
    if (!window || !pick) {
      const messages = app.resource(outbox).joinedTo(conversationId, []);
      return { scrollTarget, openWindow: { conversationId, messages, cursor: null, windowKind: null, generation } };
    }
    cache.touch(conversationId);
    const { olderCursor: cursor, kind: windowKind } = window;
    const messages = app.resource(outbox).joinedTo(conversationId, window.messages);
    return {
      openWindow: { conversationId, messages, cursor, windowKind, generation },
      scrollTarget: settledScrollTarget(scrollTarget, pick.messageId),
      cachedHistoryUnconfirmed: pick.provisional,
      hasNewerHistory: !pick.provisional && !reachesChatEnd(messages, chat),
    };
  }

  /** For a chat of which nothing was in memory, unless the server has been faster. */
  async function showStoredWindow() {
    const { conversationId, generation } = open.get().openWindow;
    const stored = await readStoredWindow(app, conversationId);
    const { openWindow, scrollTarget } = open.get();
    if (!stored || openWindow.generation !== generation || openWindow.windowKind) return;
    app.resource(threadCache).rememberHistoryWindow({ ...stored, cursor: stored.olderCursor });
    const { destination } = loads();
    const placeId = destination && typeof destination === "object" ? destination.messageId : "";
    const presentation = presentCached(conversationId, placeId, generation);
    if (!presentation.openWindow.windowKind) return;
    const isReady = hasItsPlace(presentation, open.get().focusMessageId);
    if (isReady) loads().indicator.clearHistoryLoadingTimers();
    open.set({
      ...presentation,
      scrollTarget: { ...presentation.scrollTarget, restoreViewport: scrollTarget?.restoreViewport },
      ...(isReady && { presentationReady: true, showLoadingSkeleton: false }),
    });
  }

  /** The way to the end of a chat whose last messages have left the memory, also without a network. */
  async function showStoredEnd() {
    const { conversationId, generation } = open.get().openWindow;
    const stored = await readStoredEnd(app, conversationId);
    const { openWindow, hasNewerHistory, scrollTarget } = open.get();
    const isWanted = openWindow.generation === generation && loads().destination === "bottom";
    if (!stored || !isWanted || !hasNewerHistory || !scrollTarget) return;
    app.do.paging.cancelNewerPageRequest();
    const messages = app.resource(outbox).joinedTo(conversationId, stored.messages);
    loads().showsCachedWindow = true;
    open.set({
      openWindow: { ...openWindow, messages, cursor: stored.cursor, windowKind: "tail" },
      hasNewerHistory: !reachesChatEnd(messages, findConversation(app, conversationId)),
      scrollTarget: settledScrollTarget(scrollTarget, undefined),
    });
  }

  /** The open chat chosen again keeps its messages, and goes where a fresh opening would. */
  function presentAgain(targetMessageId: string, generation: number): Presentation {
    const { openWindow, hasNewerHistory, cachedHistoryUnconfirmed } = open.get();
    const placeId = targetMessageId || unreadBoundaryOf(findConversation(app, openWindow.conversationId));
    const isHere = placeId ? holdsMessage(openWindow.messages, placeId) : !hasNewerHistory;
    const scrollTarget = beginScrollTarget(openWindow.conversationId);
    return {
      openWindow: { ...openWindow, generation },
      scrollTarget: isHere ? settledScrollTarget(scrollTarget, placeId || undefined) : scrollTarget,
      hasNewerHistory,
      cachedHistoryUnconfirmed,
    };
  }

  /** A chat that has shown nothing yet owes its reader the first scroll, whichever try gets through. */
  function loadAgain(fresh = false): Promise<void> {
    const { activeConversationId, openWindow } = open.get();
    if (activeConversationId && !openWindow.windowKind)
      open.set({ scrollTarget: beginScrollTarget(activeConversationId) });
    return loadOpenWindow(app, fresh);
  }

  return {
    setActiveConversation(
      conversationId,
      { listEntryId = conversationId, targetMessageId = "", restoreViewport } = {},
    ) {
      abortLoads();
      endThreadModes(app);
      const held = open.get();
      const generation = held.openWindow.generation + 1;
      const blank = openConversation.initial();
      const next = { ...blank, focusMessageRevision: held.focusMessageRevision };
      if (!conversationId) return open.set({ ...next, openWindow: { ...blank.openWindow, generation } });

      const isAgain = held.activeConversationId === conversationId && held.openWindow.windowKind !== null;
      const messageId = targetMessageId.trim() || (isAgain ? held.focusMessageId : "");
      // Choosing the open chat from a page that covers it is a way back, like any other, unless there is something to read.
      const isWayBack = isAgain && !messageId && !unreadBoundaryOf(findConversation(app, conversationId));
      const left = restoreViewport ?? (isWayBack ? coveredViewport(app) : null);
      // Whoever was at the end finds what has come since, as whenever a chat is opened.
      const viewport = left && (messageId || !left.isAtEnd) ? left : undefined;
      const placeId = messageId || viewport?.messageId || "";
      const presentation = isAgain
        ? presentAgain(placeId, generation)
        : presentCached(conversationId, placeId, generation);
      const presentationReady = hasItsPlace(presentation, messageId);
      loads().destination = placeId ? { messageId: placeId } : "unread";
      open.set({
        ...next,
        ...presentation,
        scrollTarget: { ...presentation.scrollTarget, restoreViewport: viewport },
        activeConversationId: conversationId,
        activeListEntryId: listEntryId,
        presentationReady,
        loadingMessages: true,
        focusMessageId: messageId,
        focusMessageAnchorId: messageId,
        focusMessageRevision: held.focusMessageRevision + (messageId ? 1 : 0),
      });
      if (!presentationReady) loads().indicator.beginHistoryLoadingIndicator();
      if (VIRTUALIZED_HISTORY_ENABLED) loads().stored = presentation.openWindow.windowKind ? null : showStoredWindow();
      void loadOpenWindow(app);
    },

    awaitOpening(awaitedOpening) {
      open.set({ awaitedOpening });
      return () => {
        // Another chat may have been pressed since.
        if (open.get().awaitedOpening === awaitedOpening) open.set({ awaitedOpening: null });
      };
    },

    async refreshConversationMessages({ fresh } = {}) {
      // A running load may be older than the reason for this one, but the user is waiting for it: let it end first.
      const { generation } = open.get().openWindow;
      await loads().window?.done;
      if (open.get().openWindow.generation === generation) await (loads().window?.done ?? loadAgain(fresh));
    },

    async refreshAfterOutage(isOver = true) {
      if (!open.get().missedAt) app.do.history.noteGap();
      const { missedAt } = open.get();
      loads().hasMissedEvents ||= isOver;
      await Promise.all([
        app.do.listLoading.refreshConversationListAnew(),
        app.do.history.refreshConversationMessages(),
      ]);
      // Once: whoever has gone back to the end since wants to be there.
      if (open.get().missedAtEnd && app.do.history.returnToUnread()) open.set({ missedAtEnd: false });
      // Else more was missed meanwhile, and another refresh follows.
      if (open.get().missedAt === missedAt) open.set({ missedAt: 0, missedAtEnd: false });
    },

    reloadConversationHistory() {
      const { activeConversationId, openWindow } = open.get();
      if (!activeConversationId) return Promise.resolve();
      open.set({ refreshError: "", loadingMessages: true });
      if (!openWindow.windowKind) loads().indicator.beginHistoryLoadingIndicator();
      return loadAgain();
    },

    focusMessage(messageId) {
      const { activeConversationId, openWindow, focusMessageRevision } = open.get();
      if (!activeConversationId || !messageId) return;
      open.set({
        focusMessageId: messageId,
        focusMessageAnchorId: messageId,
        focusMessageRevision: focusMessageRevision + 1,
      });
      // A load on its way to another place would take the message off the screen again.
      if (holdsMessage(openWindow.messages, messageId) && !loads().destination) return;
      loads().destination = { messageId };
      void loadAgain();
    },

    acknowledgeFocusMessage: () => open.set({ focusMessageId: "" }),

    jumpToBottom() {
      const { activeConversationId, hasNewerHistory } = open.get();
      open.set({ focusMessageId: "", focusMessageAnchorId: "" });
      const { destination, window } = loads();
      if (!destination && !hasNewerHistory && coveredViewport(app))
        open.set({ scrollTarget: settledScrollTarget(beginScrollTarget(activeConversationId), undefined) });
      if (destination === "bottom" ? window : !hasNewerHistory && !destination) return;
      loads().destination = "bottom";
      open.set({ scrollTarget: beginScrollTarget(activeConversationId) });
      if (VIRTUALIZED_HISTORY_ENABLED) loads().stored = showStoredEnd();
      void loadOpenWindow(app);
    },

    returnToUnread() {
      const { activeConversationId, activeListEntryId: listEntryId, openWindow } = open.get();
      // A load leads elsewhere, or there anyway.
      if (loads().destination) return false;
      // What one has just sent stays in sight, such as a photo or a poll whose dialog has closed.
      const newest = openWindow.messages.at(-1);
      if (newest && newest.delivery_status !== "failed" && isOwnMessage(newest, currentUserId(app))) return false;
      const chat = findConversation(app, activeConversationId);
      // What was marked by hand, or read while the server could not be told, has not been missed.
      if (chat?.manually_unread || app.resource(unheardReadings).has(activeConversationId)) return false;
      const unreadId = unreadBoundaryOf(chat);
      // What has just come may not be drawn yet. If all of it fits on the screen, the thread stays at its end.
      if (!unreadId || !getViewport(app)?.isAtEnd) return false;
      // A view that stays goes on playing what one listens to.
      if (holdsMessage(openWindow.messages, unreadId))
        open.set({ scrollTarget: settledScrollTarget(beginScrollTarget(activeConversationId), unreadId) });
      else app.do.history.setActiveConversation(activeConversationId, { listEntryId });
      return true;
    },

    noteGap() {
      const missedAtEnd = open.get().missedAtEnd || getViewport(app)?.isAtEnd === true;
      open.set({ missedAt: performance.now(), missedAtEnd });
    },

    showMarkedUnread(messageId) {
      const { manualUnreadVersion, focusMessageRevision } = open.get();
      const shown = messageId && { focusMessageId: messageId, focusMessageRevision: focusMessageRevision + 1 };
      open.set({ manualUnreadVersion: manualUnreadVersion + 1, ...shown });
    },

    replaceMessages(messages, cursor = open.get().openWindow.cursor, hasNewerHistory = open.get().hasNewerHistory) {
      open.set({ openWindow: { ...open.get().openWindow, messages, cursor }, hasNewerHistory });
    },

    showEmptyHistory() {
      abortLoads();
      endThreadModes(app);
      const { openWindow, activeConversationId, activeListEntryId } = open.get();
      open.set({
        ...openConversation.initial(),
        activeConversationId,
        activeListEntryId,
        openWindow: { ...openWindow, messages: [], cursor: null, windowKind: "tail" },
        scrollTarget: settledScrollTarget(beginScrollTarget(activeConversationId), undefined),
      });
    },
  };
}

/** False while the thread would have nowhere to stand: its place is still on the way. */
function hasItsPlace({ openWindow, scrollTarget }: Presentation, focusMessageId: string): boolean {
  if (!openWindow.windowKind || scrollTarget.kind === "pending") return false;
  return !focusMessageId || holdsMessage(openWindow.messages, focusMessageId);
}
