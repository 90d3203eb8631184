import { trimmedText } from "../../../shared/untrusted.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import { type DetailsPanel, navigation } from "../../frame/navigation/navigationState.ts";
import type { Message } from "../../records/message.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";

export interface OrganiserHandlers {
  /** Opens the organiser's page when an assistant's message in the open chat asks for it. */
  openEventOrganizerFromMessage(message: Message): Promise<void>;
  /** No later message about its run opens the page again, unless the user has only gone on to another chat. */
  dismissRun(page: DetailsPanel<"event-organizer">): Promise<void>;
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

    async dismissRun({ conversationId, openedByRunId }) {
      const isStillThere = app.slice(openConversation).get().activeConversationId === conversationId;
      if (isStillThere && openedByRunId) app.resource(dismissedRuns).add(openedByRunId);
    },
  };
}
