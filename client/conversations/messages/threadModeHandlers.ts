import type { AppRuntime } from "../../runtime/runtime.ts";
import { openConversation } from "../history/openConversation.ts";
import { isConfirmedMessage } from "../../records/message.ts";
import { threadModes } from "./threadModeState.ts";

/** Selecting, searching and stepping through the pins of the open chat. Opening a chat ends all three. */
export interface ThreadModeHandlers {
  /** Only messages that the server has confirmed can be selected. */
  toggleMessageSelection(messageId: string): void;
  clearMessageSelection(): void;
  setThreadSearchOpen(isOpen: boolean): void;
  openPinnedMessage(messageId: string, nextId: string): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    threadModes: ThreadModeHandlers;
  }
}

export function createThreadModeHandlers(app: AppRuntime): ThreadModeHandlers {
  const modes = app.slice(threadModes);
  return {
    toggleMessageSelection(messageId) {
      const { selectedMessages } = modes.get();
      const { openWindow } = app.slice(openConversation).get();
      const others = selectedMessages.filter(({ id }) => id !== messageId);
      const message = openWindow.messages.findLast(({ id }) => id === messageId);
      const adds = others.length === selectedMessages.length && message && isConfirmedMessage(message);
      modes.set({ selectedMessages: adds ? [...others, message] : others });
    },
    clearMessageSelection: () => modes.set({ selectedMessages: [] }),
    setThreadSearchOpen: (threadSearchOpen) => modes.set({ threadSearchOpen }),
    openPinnedMessage(messageId, pinnedBarId) {
      modes.set({ pinnedBarId });
      app.do.history.focusMessage(messageId);
    },
  };
}
