import type { HistoryCursor, Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import type { HistoryLoadStatus } from "../list/conversationList.ts";

/** The newest messages of a chat, or those around one message. */
export type WindowKind = "tail" | "around";

export interface OpenMessageWindow {
  readonly conversationId: string;
  /** Visible messages in thread order. A message that has not changed keeps its object. */
  readonly messages: readonly Message[];
  /** Null when there is nothing older to load. */
  readonly cursor: HistoryCursor | null;
  /** Null until something has been presented for this chat. */
  readonly windowKind: WindowKind | null;
  /** Grows each time a chat is opened, also the one that is open already. */
  readonly generation: number;
}

/** A place in a chat, exact enough to come back to. */
export interface ThreadViewport {
  readonly messageId: string;
  /** From the top edge of the thread to that of the message's row, in pixels. */
  readonly offset: number;
  /** Leads to the next message when this one is gone. */
  readonly messageTime: string;
  /** The thread follows new messages. Whoever comes back finds the first of them, and not this place. */
  readonly isAtEnd?: boolean;
}

/** Where the thread goes after a load. "unread" also serves a message that the user navigated to. */
export interface ScrollTarget {
  readonly conversationId: string;
  readonly revision: number;
  readonly kind: "pending" | "bottom" | "unread";
  readonly messageId?: string;
  /** The user has been at this message before: its row goes where it stood. */
  readonly restoreViewport?: ThreadViewport;
}

export type InitialHistoryState = "ready" | "reconnecting" | "error" | "loading";

/** The open conversation and the window of its history that is on screen. */
export const openConversation = defineSlice("openConversation", "account", () => ({
  activeConversationId: "",
  /** The list entry that was clicked; a space's link entry opens a conversation with another id. */
  activeListEntryId: "",
  /** The navigation to a chat that the server is about to name. What is typed until then is meant for that chat. */
  awaitedOpening: null as number | null,
  openWindow: { conversationId: "", messages: [], cursor: null, windowKind: null, generation: 0 } as OpenMessageWindow,
  scrollTarget: null as ScrollTarget | null,

  historyStatus: "idle" as HistoryLoadStatus,
  loadingMessages: false,
  presentationReady: true,
  showLoadingSkeleton: false,
  refreshError: "",
  /** A cached window is shown that is known to be behind: nothing may be marked read until it is confirmed. */
  cachedHistoryUnconfirmed: false,
  /** When events were missed that are still being loaded, or 0. */
  missedAt: 0,
  /** The reader was at the end then, and has yet to be led back: who sees the end of them has not seen their beginning. */
  missedAtEnd: false,

  loadingOlderMessages: false,
  historyLoadError: "",
  /** The window ends before the chat does. Live messages stay out of it until the gap has been loaded. */
  hasNewerHistory: false,

  /** The message to bring into view and highlight; emptied once the thread has done so. */
  focusMessageId: "",
  /** The last focused message; stays until the user jumps to the bottom or leaves. */
  focusMessageAnchorId: "",
  focusMessageRevision: 0,
  /** Grows when the user marks the open chat unread, so that the thread forgets what it has acknowledged. */
  manualUnreadVersion: 0,
}));

export type OpenConversationState = ReturnType<typeof openConversation.initial>;

export function threadInitialHistoryState(state: OpenConversationState): InitialHistoryState {
  if (state.openWindow.windowKind && !state.cachedHistoryUnconfirmed) return "ready";
  if (state.historyStatus === "stale" || state.historyStatus === "retrying") return "reconnecting";
  return state.refreshError ? "error" : "loading";
}

export function findOpenMessage(app: AppRuntime, conversationId: string, messageId: string): Message | null {
  const { openWindow } = app.slice(openConversation).get();
  if (!messageId || openWindow.conversationId !== conversationId) return null;
  return openWindow.messages.findLast(({ id }) => id === messageId) ?? null;
}
