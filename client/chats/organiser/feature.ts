import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import { later } from "../../runtime/later.ts";
import type { Feature } from "../../runtime/runtime.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    "event-organizer": {
      readonly conversationId: string;
      readonly spaceId: string | undefined;
      readonly virtualUserId: string;
      /** Set when a message about this run has opened the page. */
      readonly openedByRunId?: string;
    };
  }
}

export const organiserFeature: Feature = {
  handlers: { organiser: later(async () => (await import("./organiserHandlers.ts")).createOrganiserHandlers) },
  hears: {
    messageArrived(app, { message }) {
      if (message.metadata?.event_organizer_ui_action) void app.do.organiser.openEventOrganizerFromMessage(message);
    },
  },
  detailsPages: {
    "event-organizer": {
      Page: lazyPage(async () => (await import("./EventOrganizerPanel.tsx")).EventOrganizerPanel),
    },
  },
};
