import { runCoalesced } from "../../conversations/events/sessionLanes.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import { expectFarewell } from "../../conversations/opening/expectFarewell.ts";
import {
  apiAddGroupMembers,
  apiConvertGroupToChannel,
  apiGetGroup,
  apiRemoveGroupMember,
  apiRunGroupAction,
  apiSetGroupMemberRole,
  apiUpdateGroup,
  apiUploadGroupPhoto,
} from "../../core/endpoints/groups.ts";
import { apiAddSpaceGroupMembers, apiBecomeSpaceGroupAdmin } from "../../core/endpoints/spaces.ts";
import { hasErrorCode, hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { GroupDetails } from "../../records/conversationDetails.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, isConnected } from "../../session/login.ts";
import { clearMemberSelection, memberSelection } from "../picker/memberSelection.ts";
import { isPublicSpaceGroup } from "./groupRights.ts";
import { groupDetailsState, shownGroupId, storeGroupDetails } from "./groupState.ts";

export type GroupExit = "leave" | "delete_for_all";

/** What can be done to the group whose page is open. Each tells whether it was done; a failure is in the error line. */
export interface GroupActions {
  renameGroup(title: string): Promise<boolean>;
  updateGroupPhoto(file: File): Promise<boolean>;
  setGroupCallsEnabled(enabled: boolean): Promise<boolean>;
  /** Adds those who are picked, and returns to the group's page. */
  addGroupMembers(): Promise<boolean>;
  removeGroupMember(userId: string): Promise<boolean>;
  setGroupMemberRole(userId: string, role: "admin" | "member"): Promise<boolean>;
  transferGroupOwnership(userId: string): Promise<boolean>;
  /** For a manager of its space who is not in the chat. */
  joinSpaceChatSelf(): Promise<boolean>;
  /** Also for a group whose page is not open. Rejects, for the dialog to say why. */
  exitGroup(action: GroupExit, group?: ConversationSummary): Promise<void>;
  /** Rejects, for the dialog to say why. */
  convertGroupToChannel(): Promise<void>;
  /** Reads the group again within a second. */
  followGroupChange(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    groupActions: GroupActions;
  }
}

type Change = (token: string, group: ConversationSummary) => Promise<GroupDetails>;

export function createGroupActions(app: AppRuntime): GroupActions {
  const { status, conversations, listLoading } = app.do;

  function shownGroup(): ConversationSummary | undefined {
    const group = app.slice(groupDetailsState).get().groupDetails?.conversation;
    return group && group.id === shownGroupId(app) ? (findConversation(app, group.id) ?? group) : undefined;
  }

  async function reloadGroup() {
    const [login, group] = [currentLogin(app), shownGroup()];
    if (!login || !group) return;
    const { groupDetails } = app.slice(groupDetailsState).get();
    const upsertAnswer = conversations.expectConversation();
    try {
      const details = await apiGetGroup(login.accessToken, group.id);
      if (!login.isCurrent()) return;
      // An answer that was stored since may be newer.
      if (groupDetails === app.slice(groupDetailsState).get().groupDetails)
        storeGroupDetails(app, details, upsertAnswer);
      else followGroupChange();
    } catch (error) {
      // The page keeps what it has; the next event or reconnect reads again.
      console.warn("[groups] the group was not read again", error);
    }
  }

  function followGroupChange() {
    runCoalesced(app, "group", reloadGroup);
  }

  async function changeGroup(failureText: string, change: Change): Promise<boolean> {
    const [login, group] = [currentLogin(app), shownGroup()];
    // A second press may come before the buttons have been disabled.
    if (!login || !group || app.slice(statusLine).get().busy) return false;
    status.setErrorText("");
    const upsertAnswer = conversations.expectConversation();
    try {
      const details = await status.whileBusy(() => change(login.accessToken, group));
      if (!login.isCurrent()) return false;
      storeGroupDetails(app, details, upsertAnswer);
      if (!isConnected(app)) void listLoading.refreshConversationListAnew();
      return true;
    } catch (error) {
      if (!login.isCurrent()) return false;
      status.setErrorText(describeFailure(error, failureText));
      // The page has offered something that the server no longer allows, so it is behind.
      if (hasErrorStatus(error, 403, 404, 409)) followGroupChange();
      return false;
    }
  }

  return {
    renameGroup: (title) =>
      changeGroup("Не удалось обновить название группы", (token, { id }) => apiUpdateGroup(token, id, { title })),

    updateGroupPhoto: (file) =>
      changeGroup("Не удалось обновить фото группы", (token, { id }) => apiUploadGroupPhoto(token, id, file)),

    setGroupCallsEnabled: (callsEnabled) =>
      changeGroup("Не удалось изменить настройки звонков", (token, { id }) =>
        apiUpdateGroup(token, id, { callsEnabled }),
      ),

    async addGroupMembers() {
      const { selectedGroupMembers } = app.slice(memberSelection).get();
      const ids = selectedGroupMembers.map(({ id }) => id);
      const picker = app.slice(navigation).get().detailsPanel;
      if (picker?.type !== "group-add-members" || ids.length === 0) return false;
      const added = await changeGroup("Не удалось добавить участников", async (token, group) => {
        const isRunBySpace = isPublicSpaceGroup(group) || group.management_only;
        if (!group.space_id || !isRunBySpace) return apiAddGroupMembers(token, group.id, ids);
        await apiAddSpaceGroupMembers(token, group.space_id, group.id, ids);
        return apiGetGroup(token, group.id);
      });
      if (added && app.slice(navigation).get().detailsPanel === picker) {
        clearMemberSelection(app);
        app.do.navigation.openDetailsPanel({ type: "group-details", conversationId: picker.conversationId });
      }
      return added;
    },

    removeGroupMember: (userId) =>
      changeGroup("Не удалось удалить участника", (token, { id }) => apiRemoveGroupMember(token, id, userId)),

    setGroupMemberRole: (userId, role) =>
      changeGroup("Не удалось обновить роль участника", (token, { id }) =>
        apiSetGroupMemberRole(token, id, userId, role),
      ),

    transferGroupOwnership: (userId) =>
      changeGroup("Не удалось передать владение группой", async (token, { id, owner_user_id }) => {
        await apiRunGroupAction(token, id, "transfer_ownership", userId, owner_user_id ?? "");
        return apiGetGroup(token, id);
      }),

    joinSpaceChatSelf: () =>
      changeGroup("Не удалось присоединиться к чату", async (token, { id, space_id = "" }) => {
        await apiBecomeSpaceGroupAdmin(token, space_id, id);
        return apiGetGroup(token, id);
      }),

    async exitGroup(action, group = shownGroup()) {
      const login = currentLogin(app);
      if (!login || !group) return;
      const removeGroup = expectFarewell(app, [group.id]);
      const request = status.whileBusy(() => apiRunGroupAction(login.accessToken, group.id, action));
      await request.catch((error: unknown) => {
        // Gone already, or an earlier attempt arrived and only its answer was lost.
        if (!hasErrorCode(error, "conversation_not_found")) throw error;
      });
      if (!login.isCurrent()) return;
      removeGroup();
      void listLoading.refreshConversationListAnew();
    },

    async convertGroupToChannel() {
      const [login, group] = [currentLogin(app), shownGroup()];
      if (!login || !group) return;
      const upsertAnswer = conversations.expectConversation();
      const { conversation } = await apiConvertGroupToChannel(login.accessToken, group.id);
      if (!login.isCurrent()) return;
      upsertAnswer(conversation);
      followGroupChange();
      void listLoading.refreshConversationListAnew({ fresh: true });
      if (app.slice(openConversation).get().activeConversationId === group.id) {
        void app.do.history.refreshConversationMessages({ fresh: true });
      }
    },

    followGroupChange: async () => followGroupChange(),
  };
}
