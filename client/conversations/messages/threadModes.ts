import type { AppRuntime } from "../../runtime/runtime.ts";
import { openConversation } from "../history/openConversation.ts";
import { isConfirmedMessage } from "../../records/message.ts";

/** Selecting, searching and stepping through the pins of the open chat. Opening a chat ends all three. */
export interface ThreadModeHandlers {
  /** Only messages that the server has confirmed can be selected. */
  toggleMessageSelection(messageId: string): void;
  clearMessageSelection(): void;
  setThreadSearchOpen(isOpen: boolean): void;
  openPinnedMessage(messageId: string, nextIndex: number): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    threadModes: ThreadModeHandlers;
  }
}

export function createThreadModeHandlers(app: AppRuntime): ThreadModeHandlers {
  const open = app.slice(openConversation);
  return {
    toggleMessageSelection(messageId) {
      const { selectedMessages, openWindow } = open.get();
      const others = selectedMessages.filter(({ id }) => id !== messageId);
      const message = openWindow.messages.findLast(({ id }) => id === messageId);
      const adds = others.length === selectedMessages.length && message && isConfirmedMessage(message);
      open.set({ selectedMessages: adds ? [...others, message] : others });
    },
    clearMessageSelection: () => open.set({ selectedMessages: [] }),
    setThreadSearchOpen: (threadSearchOpen) => open.set({ threadSearchOpen }),
    openPinnedMessage(messageId, pinnedBarIndex) {
      open.set({ pinnedBarIndex });
      app.do.history.focusMessage(messageId);
    },
  };
}
