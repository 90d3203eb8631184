import { defineResource } from "../../runtime/runtime.ts";
import { trackLoadStatus } from "../loadStatus.ts";
import { createLoadingIndicator } from "./loadingIndicator.ts";
import { openConversation } from "./openConversation.ts";

/** Where the user wants to be in the open chat: at the first unread message, at the end, or at one message. */
export type Destination = "unread" | "bottom" | { readonly messageId: string };

/** The requests that run for the open chat. Aborting one is what makes its answer void. */
export const historyLoads = defineResource("historyLoads", "account", (app) => ({
  /** Stays until a load has got there, so that a later try after a failure still goes to the right place. */
  destination: null as Destination | null,
  window: null as { abort: AbortController; done: Promise<void> } | null,
  /** The window that this device keeps of a chat, on its way from the database. */
  stored: null as Promise<void> | null,
  /** The window on screen is the cached one, and no page of the server has joined it yet. */
  showsCachedWindow: false,
  /** The socket was away, and the pages beyond the one that a refresh brings have not been read again since. */
  hasMissedEvents: false,
  recheck: null as AbortController | null,
  older: null as AbortController | null,
  newer: null as AbortController | null,
  lastScrollRevision: 0,
  indicator: createLoadingIndicator(app),
  status: trackLoadStatus(app, (historyStatus) => app.slice(openConversation).set({ historyStatus })),
}));
