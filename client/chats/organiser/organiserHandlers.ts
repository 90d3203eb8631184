import { trimmedText } from "../../../shared/untrusted.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { Message } from "../../records/message.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";

export interface OrganiserHandlers {
  /** Opens the organiser's page when an assistant's message in the open chat asks for it. */
  openEventOrganizerFromMessage(message: Message): Promise<void>;
  /** The user has closed the page, and not only gone elsewhere: no later message about this run opens it again. */
  dismissRun(runId: string): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    organiser: OrganiserHandlers;
  }
}

const dismissedRuns = defineResource("dismissedEventRuns", "account", () => new Set<string>());

export function createOrganiserHandlers(app: AppRuntime): OrganiserHandlers {
  return {
    async openEventOrganizerFromMessage({ conversation_id: conversationId, metadata }) {
      if (metadata?.event_organizer_ui_action !== "open_start_panel") return;
      if (conversationId !== app.slice(openConversation).get().activeConversationId) return;
      const openedByRunId = trimmedText(metadata.event_run_id);
      const shown = app.slice(navigation).get().detailsPanel;
      const isShown = shown?.type === "event-organizer" && shown.conversationId === conversationId;
      const { space_id: spaceId, peer_user_id: virtualUserId } = findConversation(app, conversationId) ?? {};
      if (isShown || !spaceId || !virtualUserId || app.resource(dismissedRuns).has(openedByRunId)) return;
      app.do.navigation.openDetailsPanel({
        type: "event-organizer",
        conversationId,
        spaceId,
        virtualUserId,
        openedByRunId,
      });
    },

    async dismissRun(runId) {
      app.resource(dismissedRuns).add(runId);
    },
  };
}
