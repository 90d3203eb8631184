import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { later } from "../../runtime/later.ts";
import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import { openGroupDetails, resetGroupPages as onClose, startGroupCreation } from "./groupOpeners.ts";
import { shownGroupId } from "./groupState.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    "group-details": { readonly conversationId: string };
    "group-add-members": { readonly conversationId: string };
    "comment-settings": { readonly conversationId: string };
    "group-create-space-type": object;
    "group-create-members": object;
    "group-create-setup": object;
  }
}

const creationStep = {
  Page: lazyPage(async () => (await import("./creation/GroupCreationPage.tsx")).GroupCreationPage),
  onClose,
};
const groupPage = { Page: lazyPage(async () => (await import("./page/GroupPage.tsx")).GroupPage), onClose };

function followShownGroup(app: AppRuntime) {
  if (shownGroupId(app)) void app.do.groupActions.followGroupChange();
}

export const groupsFeature: Feature = {
  handlers: {
    groups: (app) => ({ openGroupDetails: (conversationId, known) => openGroupDetails(app, conversationId, known) }),
    groupCreation: (app) => ({ startGroupCreation: (channel, from) => startGroupCreation(app, channel, from) }),
    groupActions: later(async () => (await import("./groupActions.ts")).createGroupActions),
  },
  detailsPages: {
    "group-details": groupPage,
    "group-add-members": groupPage,
    "comment-settings": {
      Page: lazyPage(async () => (await import("../channel/ChannelSettingsPage.tsx")).ChannelSettingsPage),
    },
    "group-create-space-type": creationStep,
    "group-create-members": creationStep,
    "group-create-setup": creationStep,
  },
  events: {
    "conversation.updated"(app, event) {
      if (event.group_details_changed && event.conversation_id === shownGroupId(app)) followShownGroup(app);
    },
    "space.folders.updated": followShownGroup,
    "space.chat_links.updated": followShownGroup,
  },
  hears: {
    conversationRemoved(app, { conversationId }) {
      const panel = app.slice(navigation).get().detailsPanel;
      if (panel && "conversationId" in panel && panel.conversationId === conversationId) {
        app.do.navigation.closeDetailsPanel();
      }
    },
  },
  async catchUp(app, keys) {
    if (keys.has("all") && shownGroupId(app)) await app.do.groupActions.followGroupChange();
  },
};
