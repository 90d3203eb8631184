import { openConversation } from "../../conversations/history/openConversation.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";
import { later } from "../../runtime/later.ts";
import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import { BLANK_PLANNER, schedulePlanner } from "./plannerState.ts";

export const scheduledFeature: Feature = {
  handlers: { scheduling: later(async () => (await import("./schedulePlanner.ts")).createSchedulingHandlers) },
  effects: [
    {
      id: "scheduled.resetPlanner",
      inputs: (app) => [app.slice(openConversation).get().activeConversationId],
      run: (app) => app.slice(schedulePlanner).set(BLANK_PLANNER),
    },
  ],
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
  app.slice(schedulePlanner).set((held) => ({ scheduledMessagesRevision: held.scheduledMessagesRevision + 1 }));
}
