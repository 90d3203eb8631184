import { returnContext } from "../../conversations/opening/returnContext.ts";
import { scopeTarget } from "../../conversations/spaceFolders/spaceFolders.ts";
import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import { apiGetGroup } from "../../core/endpoints/groups.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { memberSelection } from "../picker/memberSelection.ts";
import { groupDetailsState, newGroupForm } from "./groupState.ts";

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    groups: {
      /** The page opens with the server's answer, unless the user has gone elsewhere by then. */
      openGroupDetails(conversationId: string): Promise<void>;
    };
    groupCreation: {
      /** In the space that the sidebar shows. Outside a space there are no channels, and a group is made. */
      startGroupCreation(channel?: boolean): void;
    };
  }
}

export function resetGroupPages(app: AppRuntime): void {
  app.slice(memberSelection).set(memberSelection.initial());
  app.slice(newGroupForm).set(newGroupForm.initial());
  app.slice(groupDetailsState).set(groupDetailsState.initial());
}

export function startGroupCreation(app: AppRuntime, channel = false): void {
  const { spaceId, folder } = scopeTarget(app) ?? {};
  app.do.navigation.beginNavigationIntent();
  resetGroupPages(app);
  app.slice(returnContext).set({ dmReturnContext: null });
  app.slice(newGroupForm).set({
    newGroupSpaceId: spaceId,
    newGroupFolder: folder,
    newGroupIsChannel: channel && CHANNELS_ENABLED && !!spaceId,
  });
  app.do.navigation.openDetailsPanel({ type: spaceId ? "group-create-space-type" : "group-create-members" });
}

export async function openGroupDetails(app: AppRuntime, conversationId: string): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const intent = app.do.navigation.beginNavigationIntent();
  // Another page, or the way back to the list on a phone, begins no intent.
  const from = app.slice(navigation).get();
  function isAwaited() {
    const { detailsPanel, phonePane } = app.slice(navigation).get();
    const hasStayed = detailsPanel === from.detailsPanel && phonePane === from.phonePane;
    return hasStayed && login?.isCurrent() && app.do.navigation.isNavigationIntentCurrent(intent);
  }
  const upsertAnswer = app.do.conversations.expectConversation();
  app.do.status.setErrorText("");
  try {
    const [details, { storeGroupDetails }] = await app.do.status.whileBusy(() =>
      Promise.all([apiGetGroup(login.accessToken, conversationId), import("./groupActions.ts")]),
    );
    if (!isAwaited()) return;
    app.do.navigation.openDetailsPanel({ type: "group-details", conversationId });
    storeGroupDetails(app, details, upsertAnswer);
  } catch (error) {
    if (isAwaited()) app.do.status.setErrorText(describeFailure(error, "Не удалось открыть данные группы"));
  }
}
