import { openConversation } from "../../conversations/history/openConversation.ts";
import { threadCache } from "../../conversations/history/threadCache.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { createPerformanceMonitor } from "../../core/performance/performanceMonitor.ts";
import { jsonByteSize } from "../../records/byteSize.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

/** Times each change from the moment that views hear of it to the next frame. Returns the function that stops it. */
export function watchPerformance(app: AppRuntime): () => void {
  const monitor = createPerformanceMonitor();

  function timeUntilDrawn(name: string) {
    monitor.mark(name);
    monitor.complete(name);
  }

  const stops = [
    monitor.start(() => countResidents(app)),
    app.slice(conversationList).store.subscribe((now, before) => {
      if (now.conversations !== before.conversations) timeUntilDrawn("chat-list-event");
    }),
    app.slice(openConversation).store.subscribe(({ openWindow: now }, { openWindow: before }) => {
      if (now.messages === before.messages || now.messages.length === 0) return;
      timeUntilDrawn(now.generation === before.generation ? "history-response" : "cached-chat-open");
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

function countResidents(app: AppRuntime) {
  const { messages } = app.slice(openConversation).get().openWindow;
  return {
    residentMessages: messages.length,
    residentMessageBytes: messages.reduce((bytes, message) => bytes + jsonByteSize(message), 0),
    cachedMessages: app.account ? app.resource(threadCache).allMessages().length : 0,
    mountedMessages: document.querySelectorAll("[data-message-id]").length,
    mountedConversations: document.querySelectorAll(".chatRow").length,
  };
}
