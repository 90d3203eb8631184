import { findSpace } from "../conversations/list/conversationList.ts";
import type { SpacePagePlace } from "../conversations/opening/returnContext.ts";
import type { RealtimeEventHandler } from "../frame/contributions.ts";
import { dialogOf } from "../frame/layout/lazyDialog.tsx";
import { lazyPage } from "../frame/layout/lazyPage.tsx";
import { payloadOf } from "../frame/realtime/payloads.ts";
import type { ConversationSummary } from "../records/conversation.ts";
import type { SpaceSettingsTab } from "../records/space.ts";
import { later } from "../runtime/later.ts";
import type { AppRuntime, Feature } from "../runtime/runtime.ts";
import { closeSpacePages, openSpace, shownSpaceId } from "./spaceState.ts";

/** Codes with which the server refuses new members. */
export type BillingNotice = "member_add_payment_required" | "tariff_user_limit_exceeded";

declare module "../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    "space-details": SpacePagePlace & {
      /** Why people could not be added, which the billing section explains. */
      readonly billingNotice?: BillingNotice;
    };
    "space-add-members": { readonly spaceId: string };
    "space-group-add-members": { readonly spaceId: string; readonly conversationId: string };
  }
  interface Dialogs {
    "new-space": object;
  }
}

declare module "../runtime/runtime.ts" {
  interface Handlers {
    spaces: {
      /** Also narrows the chat list to that space. */
      openSpaceSettings(spaceId: string, tab?: SpaceSettingsTab): void;
    };
  }
}

function openSpaceSettings(app: AppRuntime, spaceId: string, tab?: SpaceSettingsTab) {
  app.do.navigation.beginNavigationIntent();
  app.do.status.setErrorText("");
  app.do.navigation.showInList({ sidebarScope: { kind: "space", id: spaceId } });
  app.do.navigation.openDetailsPanel({ type: "space-details", spaceId, tab });
}

const followSpace: RealtimeEventHandler = (app, event) =>
  void app.do.spaceFollowing.followSpace(payloadOf<{ space_id: string }>(event, "space_id").space_id);

/** The space's page is also kept behind others, such as that of a new group. */
function followOnPage(app: AppRuntime, conversationId: string, chat: ConversationSummary | null): void {
  if (!shownSpaceId(app) && !app.slice(openSpace).get().spaceSnapshot) return;
  void app.do.spaceFollowing.followGroup(conversationId, chat);
}

const followGroup: RealtimeEventHandler = (app, event) => {
  const chat = payloadOf<ConversationSummary>(event, "id", "type");
  followOnPage(app, chat.id, chat);
  // The chats of a space may be the first that one hears of having joined it.
  if (event.type === "conversation.created" && chat.space_id && !findSpace(app, chat.space_id)) {
    void app.do.listLoading.refreshSpaces();
  }
};

const picker = {
  Page: lazyPage(async () => (await import("./members/SpacePickerPage.tsx")).SpacePickerPage),
  onClose: closeSpacePages,
};

export const spacesFeature: Feature = {
  handlers: {
    spaces: (app) => ({ openSpaceSettings: (spaceId, tab) => openSpaceSettings(app, spaceId, tab) }),
    spaceActions: later(async () => (await import("./spaceActions.ts")).createSpaceActions),
    spaceFollowing: later(async () => (await import("./spaceFollowing.ts")).createSpaceFollowing),
  },
  detailsPages: {
    "space-details": {
      Page: lazyPage(async () => (await import("./page/SpaceDetailsPage.tsx")).SpaceDetailsPage),
      keyOf: ({ spaceId }) => `space:${spaceId}`,
      onClose: closeSpacePages,
    },
    "space-add-members": picker,
    "space-group-add-members": picker,
  },
  dialogs: [dialogOf("new-space", async () => (await import("./lifecycle/CreateSpaceDialog.tsx")).CreateSpaceDialog)],
  events: {
    "conversation.created": followGroup,
    "conversation.updated": followGroup,
    "space.folders.updated": followSpace,
    "space.chat_links.updated": followSpace,
    "space.agent.updated": followSpace,
  },
  // A space that goes takes its chats along, and one sentence speaks for all of them.
  async explainLoss(app, { space_id: spaceId = "" }) {
    const space = findSpace(app, spaceId);
    return space !== undefined && app.do.spaceFollowing.checkSpaces([space]);
  },
  hears: {
    spacesMissing: (app, { spaces }) => void app.do.spaceFollowing.checkSpaces(spaces),
    spacePageWanted: (app, { spaceId, tab }) => openSpaceSettings(app, spaceId, tab),
    conversationRemoved: (app, { conversationId }) => followOnPage(app, conversationId, null),
  },
  async catchUp(app, keys) {
    if (!keys.has("all")) return;
    const spaceId = shownSpaceId(app);
    await Promise.all([app.do.listLoading.refreshSpaces(), spaceId && app.do.spaceFollowing.followSpace(spaceId)]);
  },
};
