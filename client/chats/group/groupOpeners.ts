import { returnContext, setWayBack, type SpacePagePlace } from "../../conversations/opening/returnContext.ts";
import { scopeTarget } from "../../conversations/spaceFolders/spaceFolders.ts";
import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import { apiGetGroup } from "../../core/endpoints/groups.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { GroupDetails } from "../../records/conversationDetails.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { clearMemberSelection } from "../picker/memberSelection.ts";
import { groupDetailsState, newGroupForm, storeGroupDetails } from "./groupState.ts";

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    groups: {
      /**
       * The page opens with the server's answer, unless the user has gone elsewhere by then; or at once, with what is
       * known of the group.
       */
      openGroupDetails(conversationId: string, known?: GroupDetails): Promise<void>;
    };
    groupCreation: {
      /**
       * In the space that the sidebar shows. Outside a space there are no channels, and a group is made. Begun on a
       * space's page, its first step leads back there.
       */
      startGroupCreation(channel?: boolean, returnToSpaceDetails?: SpacePagePlace): void;
    };
  }
}

export function resetGroupPages(app: AppRuntime): void {
  clearMemberSelection(app);
  app.slice(newGroupForm).set(newGroupForm.initial());
  app.slice(groupDetailsState).set(groupDetailsState.initial());
}

export function startGroupCreation(
  app: AppRuntime,
  channel = false,
  returnToSpaceDetails: SpacePagePlace | null = null,
): void {
  const { spaceId, folder } = scopeTarget(app) ?? {};
  app.do.navigation.beginNavigationIntent();
  resetGroupPages(app);
  if (app.slice(returnContext).get().dmReturnContext) setWayBack(app);
  app.slice(newGroupForm).set({
    newGroupSpaceId: spaceId,
    newGroupFolder: folder,
    returnToSpaceDetails,
    newGroupIsChannel: channel && CHANNELS_ENABLED && !!spaceId,
  });
  app.do.navigation.openDetailsPanel({ type: spaceId ? "group-create-space-type" : "group-create-members" });
}

export async function openGroupDetails(app: AppRuntime, conversationId: string, known?: GroupDetails): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const intent = app.do.navigation.beginNavigationIntent();
  if (known) {
    app.slice(groupDetailsState).set({ groupDetails: known });
    app.do.navigation.openDetailsPanel({ type: "group-details", conversationId });
  }
  // Another page, or the way back to the list on a phone, begins no intent.
  const from = app.slice(navigation).get();
  // Nor does who writes on, into the field that the page would cover.
  const isUntouched = app.do.drafts.watchComposer(conversationId);
  function isAwaited() {
    const { detailsPanel, phonePane } = app.slice(navigation).get();
    const hasStayed = detailsPanel === from.detailsPanel && phonePane === from.phonePane && isUntouched();
    return hasStayed && login?.isCurrent() && app.do.navigation.isNavigationIntentCurrent(intent);
  }
  const upsertAnswer = app.do.conversations.expectConversation();
  app.do.status.setErrorText("");
  try {
    const details = await app.do.status.whileBusy(() => apiGetGroup(login.accessToken, conversationId));
    if (!isAwaited()) return;
    app.do.navigation.openDetailsPanel({ type: "group-details", conversationId });
    storeGroupDetails(app, details, upsertAnswer);
  } catch (error) {
    if (isAwaited()) app.do.status.setErrorText(describeFailure(error, "Не удалось открыть данные группы"));
  }
}
