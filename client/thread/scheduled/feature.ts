import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";

/** Rises when the open chat's queue may have changed. Any other queue is read anew when it is opened. */
export const scheduledMessagesRevision = defineSlice("scheduledMessagesRevision", "account", () => ({ count: 0 }));

export const scheduledFeature: Feature = {
  events: {
    "scheduled_message.created": noteChange,
    "scheduled_message.updated": noteChange,
    "scheduled_message.cancelled": noteChange,
  },
  catchUp: async (app, keys) => keys.has("all") && raise(app),
};

function noteChange(app: AppRuntime, event: RealtimeEvent): void {
  if (event.conversation_id === app.slice(openConversation).get().activeConversationId) raise(app);
}

function raise(app: AppRuntime): void {
  app.slice(scheduledMessagesRevision).set(({ count }) => ({ count: count + 1 }));
}
