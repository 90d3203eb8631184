import { clearMemberSelection, memberSelection } from "../chats/picker/memberSelection.ts";
import { openConversation } from "../conversations/history/openConversation.ts";
import { setWayBack } from "../conversations/opening/returnContext.ts";
import {
  apiAddSpaceGroupMembers,
  apiAddSpaceMembers,
  apiBecomeSpaceGroupAdmin,
  apiDeleteSpacePhoto,
  apiRemoveSpaceMember,
  apiSetSpaceGroupMemberRole,
  apiSetSpaceMemberRole,
  apiTakeSpaceGroupOwnership,
  apiUpdateSpace,
  apiUploadSpacePhoto,
} from "../core/endpoints/spaces.ts";
import { isOnPremiseMode } from "../core/config/runtimeConfig.ts";
import { hasErrorCode, hasErrorStatus } from "../core/requests/ApiRequestError.ts";
import { navigation } from "../frame/navigation/navigationState.ts";
import { statusLine } from "../frame/status/statusLine.ts";
import type { SpaceSettingsTab, SpaceSnapshot } from "../records/space.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../session/login.ts";
import type { BillingNotice } from "./feature.ts";
import { applySpaceSnapshot, expectSpaceGroup, spaceFetches, withSpaceSnapshotCapture } from "./spaceSnapshot.ts";
import { shownSpaceId } from "./spaceState.ts";

const BILLING_NOTICES: readonly BillingNotice[] = ["member_add_payment_required", "tariff_user_limit_exceeded"];

type GivenRole = "admin" | "member";

/** What can be done to the space whose page is open. Each tells whether it was done; a failure is in the error line. */
export interface SpaceActions {
  handleSaveSpaceTitle(title: string): Promise<boolean>;
  /** Also of a photo that is still being made ready. */
  handleUpdateSpacePhoto(photo: Promise<File>): Promise<boolean>;
  handleDeleteSpacePhoto(): Promise<boolean>;
  /** Adds those who are picked to the picker's space or group, and returns to the space's page. */
  addPickedMembers(): Promise<boolean>;
  handleSetSpaceMemberRole(userId: string, role: GivenRole): Promise<boolean>;
  handleRemoveSpaceMember(userId: string): Promise<boolean>;
  handleTakeSpaceGroupOwnership(conversationId: string): Promise<boolean>;
  handleBecomeSpaceGroupAdmin(conversationId: string): Promise<boolean>;
  handleSetSpaceGroupMemberRole(conversationId: string, userId: string, role: GivenRole): Promise<boolean>;
  /** The chat with a member or an agent, whose header leads back to that tab. */
  openChatFromSpace(userId: string, tab: SpaceSettingsTab): Promise<boolean>;
  /** For what the features above add to the pages of a space. */
  changeSpace(failureText: string, change: SpaceChange): Promise<boolean>;
}

declare module "../runtime/runtime.ts" {
  interface Handlers {
    spaceActions: SpaceActions;
  }
}

export type SpaceChange = (token: string, spaceId: string) => Promise<SpaceSnapshot>;

export function createSpaceActions(app: AppRuntime): SpaceActions {
  const { status } = app.do;
  const shownPanel = () => app.slice(navigation).get().detailsPanel;

  async function changeSpace(failureText: string, change: SpaceChange, groupId?: string): Promise<boolean> {
    const [login, spaceId] = [currentLogin(app), shownSpaceId(app)];
    // A second press may come before the buttons have been disabled.
    if (!login || !spaceId || app.slice(statusLine).get().busy) return false;
    status.setErrorText("");
    const listGroup = groupId ? expectSpaceGroup(app, groupId) : undefined;
    try {
      const snapshot = await status.whileBusy(() =>
        withSpaceSnapshotCapture(app, () => change(login.accessToken, spaceId)),
      );
      if (!login.isCurrent()) return false;
      app.resource(spaceFetches).changes++;
      applySpaceSnapshot(app, snapshot);
      listGroup?.(snapshot);
      return true;
    } catch (error) {
      if (!login.isCurrent()) return false;
      if (opensBilling(error, spaceId)) return false;
      status.showFailedAction(error, failureText);
      // The page has offered something that the server no longer allows, so it is behind.
      if (hasErrorStatus(error, 403, 404, 409)) void app.do.spaceFollowing.followSpace(spaceId);
      return false;
    }
  }

  /** New members who are not paid for lead to the billing section, which says what to do. They stay picked. */
  function opensBilling(error: unknown, spaceId: string): boolean {
    const billingNotice = BILLING_NOTICES.find((code) => hasErrorCode(error, code));
    if (!billingNotice || isOnPremiseMode() || shownSpaceId(app) !== spaceId) return false;
    app.do.navigation.openDetailsPanel({ type: "space-details", spaceId, tab: "billing", billingNotice });
    return true;
  }

  return {
    changeSpace: (failureText, change) => changeSpace(failureText, change),

    handleSaveSpaceTitle: (title) =>
      changeSpace("Не удалось обновить пространство", (token, id) => apiUpdateSpace(token, id, { title })),

    handleUpdateSpacePhoto: (photo) =>
      changeSpace("Не удалось обновить фото пространства", async (token, id) =>
        apiUploadSpacePhoto(token, id, await photo),
      ),

    handleDeleteSpacePhoto: () => changeSpace("Не удалось удалить фото пространства", apiDeleteSpacePhoto),

    async addPickedMembers() {
      const { selectedGroupMembers } = app.slice(memberSelection).get();
      const ids = selectedGroupMembers.map(({ id }) => id);
      const picker = shownPanel();
      if (ids.length === 0 || (picker?.type !== "space-add-members" && picker?.type !== "space-group-add-members"))
        return false;
      const groupId = "conversationId" in picker ? picker.conversationId : undefined;
      const added = await (groupId
        ? changeSpace(
            "Не удалось добавить участников в группу пространства",
            (token, id) => apiAddSpaceGroupMembers(token, id, groupId, ids),
            groupId,
          )
        : changeSpace("Не удалось добавить участников в пространство", (token, id) =>
            apiAddSpaceMembers(token, id, ids),
          ));
      if (added && shownPanel() === picker) {
        clearMemberSelection(app);
        app.do.spaces.openSpaceSettings(picker.spaceId, groupId ? "groups" : "members");
      }
      return added;
    },

    handleSetSpaceMemberRole: (userId, role) =>
      changeSpace("Не удалось обновить роль участника пространства", (token, id) =>
        apiSetSpaceMemberRole(token, id, userId, role),
      ),

    handleRemoveSpaceMember: (userId) =>
      changeSpace("Не удалось удалить участника из пространства", (token, id) =>
        apiRemoveSpaceMember(token, id, userId),
      ),

    handleTakeSpaceGroupOwnership: (groupId) =>
      changeSpace(
        "Не удалось взять ownership группы",
        (token, id) => apiTakeSpaceGroupOwnership(token, id, groupId),
        groupId,
      ),

    handleBecomeSpaceGroupAdmin: (groupId) =>
      changeSpace(
        "Не удалось присоединиться к чату",
        (token, id) => apiBecomeSpaceGroupAdmin(token, id, groupId),
        groupId,
      ),

    handleSetSpaceGroupMemberRole: (groupId, userId, role) =>
      changeSpace(
        "Не удалось обновить роль участника группы пространства",
        (token, id) => apiSetSpaceGroupMemberRole(token, id, groupId, userId, role),
        groupId,
      ),

    async openChatFromSpace(userId, tab) {
      const spaceId = shownSpaceId(app);
      if (userId === currentUserId(app)) return false;
      if (!(await app.do.opening.openDirectChat(userId))) return false;
      const conversationId = app.slice(openConversation).get().activeConversationId;
      if (spaceId) setWayBack(app, { spaceReturnContext: { spaceId, conversationId, tab } });
      return true;
    },
  };
}
